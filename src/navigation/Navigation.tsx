/** The navigation tree: a stack whose first screen is the tab bar. All other screens open above it. */
import { NavigationContainer, type ParamListBase, useNavigationContainerRef } from '@react-navigation/native';
import { createStackNavigator, type StackNavigationOptions } from '@react-navigation/stack';
import { runInAction } from 'mobx';
import { useEffect, useRef, useState } from 'react';
import { Easing, StyleSheet } from 'react-native';

import { onBackKey } from '../platform/input/onBackKey';
import { unpackParams } from '../shell/routeParams';
import { openScreens as overlayScreens } from '../widgets/overlay/overlays';
import { type HeaderKind, headers } from './headers';
import { type GetScreenLoader, getRouteComponent } from './getRouteComponent';
import { routeHeader, isOpenableRoute, type RouteName, routes } from './routes';
import { ScreenHeader } from './ScreenHeader';
import { unblockTaps, blockTapsDuringTransition } from './blockTapsDuringTransition';
import { createTabBarNavigation } from './createTabBarNavigation';

const Stack = createStackNavigator();
/**
 * `duration` is in ms. Taps are ignored during the animation, so going back must be fast. Opening a screen may take
 * longer, because the screen has to load anyway.
 */
const slideAnimation = (duration: number) =>
  ({ animation: 'timing', config: { duration, easing: Easing.out(Easing.cubic) } }) as const;
const stackRouteNames = Object.keys(routes).filter(isOpenableRoute);

function routeOptions(name: RouteName): StackNavigationOptions {
  const kind: HeaderKind | null = headers[routeHeader(name)];
  if (!kind) return { headerShown: false };
  return {
    header: ({ navigation, route, back }) => (
      <ScreenHeader
        name={name}
        kind={kind}
        params={(unpackParams(route.params) ?? {}) as Record<string, unknown>}
        onBack={back && (() => navigation.goBack())}
      />
    ),
  };
}

interface NavigationTree {
  routes?: readonly { key?: string; state?: NavigationTree }[];
}
const collectRouteKeys = (tree: NavigationTree | undefined): string[] =>
  (tree?.routes ?? []).flatMap(({ key, state }) => [key ?? '', ...collectRouteKeys(state)]);

/** `App` mounts this again after each sign-in and sign-out, so it only has to read the globals when it mounts. */
export default function Navigation({ getScreenLoader }: { getScreenLoader: GetScreenLoader }) {
  const navigationRef = useNavigationContainerRef<ParamListBase>();
  const [TabBarNavigation] = useState(() => createTabBarNavigation(getScreenLoader));
  const topScreenKey = useRef<string>(undefined);
  /** Tells the overlays which screens are open, and ignores taps while the top screen changes. */
  const handleNavigationChange = () => {
    const rootState = navigationRef.getRootState();
    runInAction(() => {
      overlayScreens.front = navigationRef.getCurrentRoute()?.key;
      overlayScreens.open = new Set(collectRouteKeys(rootState));
    });
    const previousKey = topScreenKey.current;
    const currentKey = rootState?.routes[rootState.index]?.key;
    topScreenKey.current = currentKey;
    // Only the outermost stack has transitions. Tabs change immediately.
    if (previousKey && currentKey && previousKey !== currentKey) blockTapsDuringTransition(previousKey, currentKey);
  };
  useEffect(() => unblockTaps, []);
  useEffect(
    () =>
      onBackKey(() => {
        if (!navigationRef.isReady() || !navigationRef.canGoBack()) return false;
        navigationRef.goBack();
        return true;
      }),
    [navigationRef],
  );
  return (
    <NavigationContainer
      ref={navigationRef}
      onReady={handleNavigationChange}
      onStateChange={handleNavigationChange}
      documentTitle={{ enabled: false }}
    >
      <Stack.Navigator
        screenOptions={{
          animation: 'slide_from_right',
          transitionSpec: { open: slideAnimation(300), close: slideAnimation(200) },
          cardStyle: styles.card,
          // The width of the area at the left edge where an iPhone user can start to swipe back, in points. The default
          // is so wide that it includes the thumb of a slider at its minimum.
          gestureResponseDistance: 24,
        }}
      >
        <Stack.Screen name="Navigation" component={TabBarNavigation} options={{ headerShown: false }} />
        {stackRouteNames.map(name => (
          <Stack.Screen
            key={name}
            name={name}
            component={getRouteComponent(name, getScreenLoader(name))}
            options={routeOptions(name)}
          />
        ))}
      </Stack.Navigator>
    </NavigationContainer>
  );
}

const styles = StyleSheet.create({
  /** Without `flex`, a long page in a browser would be taller than the window instead of scrolling. */
  card: { flex: 1 },
});
