/** The navigation tree: one stack with the tab bar as its first screen and every other screen above it. */
import { NavigationContainer, type ParamListBase, useNavigationContainerRef } from '@react-navigation/native';
import { createStackNavigator, type StackNavigationOptions } from '@react-navigation/stack';
import { runInAction } from 'mobx';
import { useEffect, useRef, useState } from 'react';
import { Easing, StyleSheet } from 'react-native';

import { onBackKey } from '../platform/input/onBackKey';
import { unpackParams } from '../shell/routeParams';
import { screens as overlayScreens } from '../widgets/overlay/overlays';
import { type HeaderKind, headers } from './headers';
import { type GetLoader, routeComponent } from './routeComponent';
import { headerOf, isOpenable, type RouteName, routes } from './routes';
import { ScreenHeader } from './ScreenHeader';
import { endSlides, onSlideStart } from './slides';
import { tabBarNavigation } from './tabBarNavigation';

const Stack = createStackNavigator();
/**
 * No tap counts while a page slides. The way back is over before a practised hand has found its next aim; a page that opens
 * has its code and first answers to wait for.
 */
const slideAnimation = (duration: number) =>
  ({ animation: 'timing', config: { duration, easing: Easing.out(Easing.cubic) } }) as const;
const stackRouteNames = Object.keys(routes).filter(isOpenable);

function routeOptions(name: RouteName): StackNavigationOptions {
  const kind: HeaderKind | null = headers[headerOf(name)];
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

/** Drawn anew under another key at every sign-in and sign-out; what it reads, it reads then. */
export default function Navigation({ getLoader }: { getLoader: GetLoader }) {
  const navigationRef = useNavigationContainerRef<ParamListBase>();
  const [TabBarNavigation] = useState(() => tabBarNavigation(getLoader));
  const topScreenKey = useRef<string>(undefined);
  const handleNavigationChange = () => {
    const rootState = navigationRef.getRootState();
    runInAction(() => {
      overlayScreens.front = navigationRef.getCurrentRoute()?.key;
      overlayScreens.open = new Set(collectRouteKeys(rootState));
    });
    const previousTop = topScreenKey.current;
    topScreenKey.current = rootState?.routes[rootState.index]?.key;
    // Only this stack slides: a tab is there at once.
    if (previousTop && topScreenKey.current && previousTop !== topScreenKey.current)
      onSlideStart(previousTop, topScreenKey.current);
  };
  useEffect(() => endSlides, []);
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
          // An iPhone's finger at the edge, which draws the page back. By itself it may be so far in that it takes the
          // thumb of a slider at its least.
          gestureResponseDistance: 24,
        }}
      >
        <Stack.Screen name="Navigation" component={TabBarNavigation} options={{ headerShown: false }} />
        {stackRouteNames.map(name => (
          <Stack.Screen
            key={name}
            name={name}
            component={routeComponent(name, getLoader(name))}
            options={routeOptions(name)}
          />
        ))}
      </Stack.Navigator>
    </NavigationContainer>
  );
}

const styles = StyleSheet.create({
  /** In a browser a long page would otherwise grow out of the window instead of scrolling in it. */
  card: { flex: 1 },
});
