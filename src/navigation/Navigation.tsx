/** The navigation tree: one stack with the tab bar as its first screen and every other screen above it. */
import { NavigationContainer, type ParamListBase, useNavigationContainerRef } from '@react-navigation/native';
import { createStackNavigator, type StackNavigationOptions } from '@react-navigation/stack';
import { runInAction } from 'mobx';
import { useEffect, useRef, useState } from 'react';
import { Easing, StyleSheet } from 'react-native';

import { onBackKey } from '../platform/input/backKey';
import { unpacked } from '../shell/routeParams';
import { screens as known } from '../widgets/overlay/overlays';
import { type HeaderKind, headers } from './headers';
import { type CodeOf, screenOf } from './screenOf';
import { headerOf, isOpenable, type RouteName, routes } from './routes';
import { ScreenHeader } from './ScreenHeader';
import { endSlides, slideBegan } from './slide';
import { tabBarNavigation } from './tabBarNavigation';

const Stack = createStackNavigator();
/**
 * No tap counts while a page slides. The way back is over before a practised hand has found its next aim; a page that opens
 * has its code and first answers to wait for.
 */
const slide = (duration: number) =>
  ({ animation: 'timing', config: { duration, easing: Easing.out(Easing.cubic) } }) as const;
const registered = Object.keys(routes).filter(isOpenable);

function optionsOf(name: RouteName): StackNavigationOptions {
  const kind: HeaderKind | null = headers[headerOf(name)];
  if (!kind) return { headerShown: false };
  return {
    header: ({ navigation, route, back }) => (
      <ScreenHeader
        name={name}
        kind={kind}
        params={(unpacked(route.params) ?? {}) as Record<string, unknown>}
        onBack={back && (() => navigation.goBack())}
      />
    ),
  };
}

interface Tree {
  routes?: readonly { key?: string; state?: Tree }[];
}
const keysOf = (tree: Tree | undefined): string[] =>
  (tree?.routes ?? []).flatMap(({ key, state }) => [key ?? '', ...keysOf(state)]);

/** Drawn anew under another key at every sign-in and sign-out; what it reads, it reads then. */
export default function Navigation({ codeOf }: { codeOf: CodeOf }) {
  const container = useNavigationContainerRef<ParamListBase>();
  const [TabBarNavigation] = useState(() => tabBarNavigation(codeOf));
  const top = useRef<string>(undefined);
  const changed = () => {
    const stack = container.getRootState();
    runInAction(() => {
      known.front = container.getCurrentRoute()?.key;
      known.open = new Set(keysOf(stack));
    });
    const before = top.current;
    top.current = stack?.routes[stack.index]?.key;
    // Only this stack slides: a tab is there at once.
    if (before && top.current && before !== top.current) slideBegan(before, top.current);
  };
  useEffect(() => endSlides, []);
  useEffect(
    () =>
      onBackKey(() => {
        if (!container.isReady() || !container.canGoBack()) return false;
        container.goBack();
        return true;
      }),
    [container],
  );
  return (
    <NavigationContainer ref={container} onReady={changed} onStateChange={changed} documentTitle={{ enabled: false }}>
      <Stack.Navigator
        screenOptions={{
          animation: 'slide_from_right',
          transitionSpec: { open: slide(300), close: slide(200) },
          cardStyle: styles.card,
          // An iPhone's finger at the edge, which draws the page back. By itself it may be so far in that it takes the
          // thumb of a slider at its least.
          gestureResponseDistance: 24,
        }}
      >
        <Stack.Screen name="Navigation" component={TabBarNavigation} options={{ headerShown: false }} />
        {registered.map(name => (
          <Stack.Screen key={name} name={name} component={screenOf(name, codeOf(name))} options={optionsOf(name)} />
        ))}
      </Stack.Navigator>
    </NavigationContainer>
  );
}

const styles = StyleSheet.create({
  /** In a browser a long page would otherwise grow out of the window instead of scrolling in it. */
  card: { flex: 1 },
});
