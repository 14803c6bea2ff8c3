/** The home frame: four tabs with a small stack each, and the raised button that adds a device. */
import { createBottomTabNavigator } from '@react-navigation/bottom-tabs';
import { createStackNavigator } from '@react-navigation/stack';

import { globals } from '../shell/globals';
import { t } from '../shell/i18n';
import { unpacked } from '../shell/routeParams';
import { type CodeOf, screenOf } from './screenOf';
import { routeTitle, type ShownRoute } from './routes';
import { BackArrow, HeaderBand } from './ScreenHeader';
import { TabBar } from './TabBar';
import { tabOf } from './tabs';

const Tab = createBottomTabNavigator();
const Stack = createStackNavigator();
/** Without the tab bar a long page would grow out of a browser's window instead of scrolling in it. */
const bare = { headerShown: false, cardStyle: { flex: 1 } };

export function tabBarNavigation(codeOf: CodeOf) {
  const route = (name: ShownRoute) => <Stack.Screen name={name} component={screenOf(name, codeOf(name))} />;

  const StackNavigator = () => (
    <Stack.Navigator
      screenOptions={bare}
      initialRouteName={globals.isSignedIn === 'true' ? 'WoDeSheBeiIndexScreen' : 'Login'}
    >
      {route('Login')}
      {route('WoDeSheBeiIndexScreen')}
    </Stack.Navigator>
  );
  const NoticeStackNavigator = () => (
    <Stack.Navigator screenOptions={bare}>{route('NoticeIndexScreen')}</Stack.Navigator>
  );
  const WoDeStackNavigator = () => <Stack.Navigator screenOptions={bare}>{route('WoDeIndexScreen')}</Stack.Navigator>;
  const GuideStackNavigator = () => (
    <Stack.Navigator
      screenOptions={({ route: { params } }) => ({
        header: () => <GuideHeader {...unpacked(params as GuideParams | undefined)} />,
      })}
    >
      {route('ChanPinWenDangScreen')}
    </Stack.Navigator>
  );
  const Nothing = () => null;

  return function TabBarNavigation() {
    const header = (name: string) => () => <HeaderBand title={t(tabOf(name).label)} />;
    return (
      <Tab.Navigator
        tabBar={props => <TabBar {...props} />}
        screenOptions={({ route: { name } }) => ({ headerShown: tabOf(name).header === true, header: header(name) })}
      >
        <Tab.Screen name="WoDeSheBei" component={StackNavigator} />
        <Tab.Screen name="Notice" component={NoticeStackNavigator} />
        <Tab.Screen name="Plus" component={Nothing} />
        <Tab.Screen name="Guide" component={GuideStackNavigator} />
        <Tab.Screen name="WoDe" component={WoDeStackNavigator} />
      </Tab.Navigator>
    );
  };
}

/** Set by the manual page: the arrow goes back inside its pages. */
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
