/** The home frame: four tabs with a small stack each, and the raised button that adds a device. */
import { type BottomTabBarProps, createBottomTabNavigator } from '@react-navigation/bottom-tabs';
import { createStackNavigator } from '@react-navigation/stack';
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { keyboard } from '../platform/input/keyboard';
import { emit } from '../shell/events';
import { globals } from '../shell/globals';
import { t, type TextKey } from '../shell/i18n';
import { Picture, type PictureName } from '../widgets/Picture';
import { Text } from '../widgets/Text';
import { colors, font } from '../widgets/theme';
import { Touch } from '../widgets/Touch';
import { type CodeOf, screenOf } from './screenOf';
import { routeTitle, type ShownRoute } from './routes';
import { BackArrow, HeaderBand } from './ScreenHeader';

interface TabKind {
  label: TextKey;
  picture: PictureName;
  /** The tab draws the header of its first screen. */
  header?: true;
}

const tabs = {
  WoDeSheBei: { label: 'L000001', picture: 'devices' },
  Notice: { label: 'SX000002', picture: 'notice', header: true },
  Plus: { label: '添加设备', picture: 'add' },
  Guide: { label: '产品手册', picture: 'guide' },
  WoDe: { label: '个人中心', picture: 'profile', header: true },
} satisfies Record<string, TabKind>;
const tabOf = (name: string): TabKind => tabs[name as keyof typeof tabs];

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
        header: () => <GuideHeader {...(params as GuideParams | undefined)} />,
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

function TabBar({ state, navigation }: BottomTabBarProps) {
  const { bottom } = useSafeAreaInsets();
  const [typing, setTyping] = useState(false);
  useEffect(() => keyboard.onShown(shown => setTyping(shown)), []);
  const signedIn = globals.isSignedIn === 'true';
  if (typing || (state.index === 0 && !signedIn)) return null;
  return (
    <View role="tablist" style={[styles.bar, { paddingBottom: bottom, height: 58 + bottom }]}>
      {state.routes.map(({ key, name }, n) => {
        const { label, picture } = tabOf(name);
        const text = t(label);
        if (name === 'Plus')
          return (
            <View key={key} style={styles.tab}>
              <Touch label={text} onPress={() => emit('tianJiaSheBei')} style={styles.plus} testID="add-device">
                <View style={styles.plusDisc}>
                  <Picture name={picture} size={24} color={colors.card} />
                </View>
                <Text numberOfLines={1} style={styles.plusText}>
                  {text}
                </Text>
              </Touch>
            </View>
          );
        const on = state.index === n;
        const press = () => {
          const event = navigation.emit({ type: 'tabPress', target: key, canPreventDefault: true });
          if (!on && !event.defaultPrevented) navigation.navigate(name);
        };
        return (
          <Touch key={key} role="tab" on={on} label={text} onPress={press} style={styles.tab} testID={`tab-${name}`}>
            {signedIn ? <Picture name={picture} size={25} color={colors.quiet} /> : null}
            <Text
              numberOfLines={1}
              style={[styles.label, { color: on ? colors.accentDeep : colors.quiet }, on && styles.on]}
            >
              {text}
            </Text>
          </Touch>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', backgroundColor: colors.card, borderTopWidth: 1, borderTopColor: colors.line },
  tab: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 2 },
  label: { fontSize: font.tiny },
  on: { fontWeight: '600' },
  plus: {
    width: 60,
    height: 60,
    borderRadius: 30,
    marginTop: -28,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.card,
    boxShadow: '0 -2px 8px rgba(31,35,41,0.10)',
  },
  plusDisc: {
    width: 30,
    height: 30,
    borderRadius: 15,
    backgroundColor: colors.accentLit,
    alignItems: 'center',
    justifyContent: 'center',
  },
  plusText: { fontSize: font.tiny, color: colors.quiet, marginTop: 1 },
});
