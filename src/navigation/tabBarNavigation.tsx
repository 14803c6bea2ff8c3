/** The home frame: four tabs with a small stack each, and the raised button that adds a device. */
import { createBottomTabNavigator } from '@react-navigation/bottom-tabs';
import { createStackNavigator } from '@react-navigation/stack';

import { globals } from '../shell/globals';
import { t } from '../shell/i18n';
import { unpackParams } from '../shell/routeParams';
import { type GetLoader, routeComponent } from './routeComponent';
import { routeTitle, type ShownRoute } from './routes';
import { BackArrow, HeaderBand } from './ScreenHeader';
import { TabBar } from './TabBar';
import { tabOf } from './tabs';

/**
 * Builds the component that holds the bottom tabs, where each real tab wraps its own stack
 * navigator. The caller passes in a loader lookup, which turns route names into stack screens.
 * Headers come from one level at a time: the tab navigator draws them for tabs marked showsHeader,
 * while the guide's stack draws its own from its route params.
 */
const Tab = createBottomTabNavigator();
const Stack = createStackNavigator();
/** Without the tab bar a long page would grow out of a browser's window instead of scrolling in it. */
const noHeaderOptions = { headerShown: false, cardStyle: { flex: 1 } };

/**
 * The stack components are made here, outside TabBarNavigation, so they keep their identity when
 * it renders again. Each call makes new component types, and React would remount the tabs and lose
 * their stacks if the result were swapped.
 */
export function tabBarNavigation(getLoader: GetLoader) {
  // Called as a function, not used as a component, because a navigator accepts only screens,
  // groups and fragments as direct children.
  const stackScreen = (name: ShownRoute) => (
    <Stack.Screen name={name} component={routeComponent(name, getLoader(name))} />
  );

  // Only the string 'true' starts at the device list; any other value starts at Login. The
  // navigator reads this when it mounts, so a later change doesn't move the user.
  const StackNavigator = () => (
    <Stack.Navigator
      screenOptions={noHeaderOptions}
      initialRouteName={globals.isSignedIn === 'true' ? 'WoDeSheBeiIndexScreen' : 'Login'}
    >
      {stackScreen('Login')}
      {stackScreen('WoDeSheBeiIndexScreen')}
    </Stack.Navigator>
  );
  const NoticeStackNavigator = () => (
    <Stack.Navigator screenOptions={noHeaderOptions}>{stackScreen('NoticeIndexScreen')}</Stack.Navigator>
  );
  const WoDeStackNavigator = () => (
    <Stack.Navigator screenOptions={noHeaderOptions}>{stackScreen('WoDeIndexScreen')}</Stack.Navigator>
  );
  const GuideStackNavigator = () => (
    <Stack.Navigator
      screenOptions={({ route: { params } }) => ({
        // Runs again when the route's params change, so the page can switch the arrow on and off.
        // Before it sets any, params is undefined.
        header: () => <GuideHeader {...unpackParams(params as GuideParams | undefined)} />,
      })}
    >
      {stackScreen('ChanPinWenDangScreen')}
    </Stack.Navigator>
  );
  // The tab navigator demands a component for Plus too.
  const EmptyScreen = () => null;

  return function TabBarNavigation() {
    // A tab without showsHeader, such as Guide, gets headerShown false, which avoids a second band
    // above the stack's own.
    const renderHeader = (name: string) => () => <HeaderBand title={t(tabOf(name).label)} />;
    return (
      <Tab.Navigator
        tabBar={props => <TabBar {...props} />}
        screenOptions={({ route: { name } }) => ({
          headerShown: tabOf(name).showsHeader === true,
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

/** Set by the manual page: the arrow goes back inside its pages. */
interface GuideParams {
  showBack?: boolean;
  /**
   * If missing while showBack is true, the arrow shows but a press does nothing.
   */
  navigateCaoZuoPress?: () => void;
}
const GuideHeader = ({ showBack, navigateCaoZuoPress }: GuideParams) => (
  <HeaderBand
    title={routeTitle('ChanPinWenDangScreen')}
    left={showBack ? <BackArrow onPress={() => navigateCaoZuoPress?.()} /> : null}
  />
);
