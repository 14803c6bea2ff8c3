/** The app's first screen: four tabs, each with its own stack, and the "add device" button between them. */
import { createBottomTabNavigator } from '@react-navigation/bottom-tabs';
import { createStackNavigator } from '@react-navigation/stack';

import { globals } from '../shell/globals';
import { t } from '../shell/i18n';
import { unpackParams } from '../shell/routeParams';
import { type GetScreenLoader, getRouteComponent } from './getRouteComponent';
import { routeTitle, type ShownRoute } from './routes';
import { BackArrow, HeaderBand } from './ScreenHeader';
import { TabBar } from './TabBar';
import { findTab } from './tabs';

const Tab = createBottomTabNavigator();
const Stack = createStackNavigator();
/** Without `flex`, a long page in a browser would be taller than the window instead of scrolling. */
const noHeaderOptions = { headerShown: false, cardStyle: { flex: 1 } };

export function createTabBarNavigation(getScreenLoader: GetScreenLoader) {
  const renderStackScreen = (name: ShownRoute) => (
    <Stack.Screen name={name} component={getRouteComponent(name, getScreenLoader(name))} />
  );

  const StackNavigator = () => (
    <Stack.Navigator
      screenOptions={noHeaderOptions}
      initialRouteName={globals.isSignedIn === 'true' ? 'WoDeSheBeiIndexScreen' : 'Login'}
    >
      {renderStackScreen('Login')}
      {renderStackScreen('WoDeSheBeiIndexScreen')}
    </Stack.Navigator>
  );
  const NoticeStackNavigator = () => (
    <Stack.Navigator screenOptions={noHeaderOptions}>{renderStackScreen('NoticeIndexScreen')}</Stack.Navigator>
  );
  const WoDeStackNavigator = () => (
    <Stack.Navigator screenOptions={noHeaderOptions}>{renderStackScreen('WoDeIndexScreen')}</Stack.Navigator>
  );
  const GuideStackNavigator = () => (
    <Stack.Navigator
      screenOptions={({ route: { params } }) => ({
        header: () => <GuideHeader {...unpackParams(params as GuideParams | undefined)} />,
      })}
    >
      {renderStackScreen('ChanPinWenDangScreen')}
    </Stack.Navigator>
  );
  const EmptyScreen = () => null;

  return function TabBarNavigation() {
    const renderHeader = (name: string) => () => <HeaderBand title={t(findTab(name).label)} />;
    return (
      <Tab.Navigator
        tabBar={props => <TabBar {...props} />}
        screenOptions={({ route: { name } }) => ({
          headerShown: findTab(name).showsHeader === true,
          header: renderHeader(name),
        })}
      >
        <Tab.Screen name="WoDeSheBei" component={StackNavigator} />
        <Tab.Screen name="Notice" component={NoticeStackNavigator} />
        <Tab.Screen name="Plus" component={EmptyScreen} />
        <Tab.Screen name="Guide" component={GuideStackNavigator} />
        <Tab.Screen name="WoDe" component={WoDeStackNavigator} />
      </Tab.Navigator>
    );
  };
}

/** Route parameters that the screen with the product manuals sets. Its back arrow opens the previous web page. */
interface GuideParams {
  showBack?: boolean;
  navigateCaoZuoPress?: () => void;
}
const GuideHeader = ({ showBack, navigateCaoZuoPress }: GuideParams) => (
  <HeaderBand
    title={routeTitle('ChanPinWenDangScreen')}
    left={showBack ? <BackArrow onPress={() => navigateCaoZuoPress?.()} /> : null}
  />
);
