/** The components of the routes. A screen's code is loaded when its route is first opened. */
import type { ParamListBase } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { type ReactNode, useEffect } from 'react';

import { ScreenKeyContext } from '../widgets/overlay/Overlay';
import type { Loader } from './loadComponent';
import { LazyScreen } from './LazyScreen';
import type { RouteName, ShownRoute } from './routes';
import { unblockTapsAfterTransition, unblockTapsAfterRemoval } from './blockTapsDuringTransition';

/** Only small screens without a class use these props. Components from `createScreen` ignore them. */
export interface RouteProps {
  navigation: StackNavigationProp<ParamListBase>;
  route: { key: string };
}
export type ScreenLoaders = Record<ShownRoute, Loader<RouteProps>> & Partial<Record<RouteName, Loader<RouteProps>>>;
export type GetScreenLoader = (name: ShownRoute) => Loader<RouteProps>;

type RouteComponent = (props: RouteProps) => ReactNode;
const routeComponents = new Map<string, RouteComponent>();

export function getRouteComponent(name: ShownRoute, load: Loader<RouteProps>): RouteComponent {
  const knownComponent = routeComponents.get(name);
  if (knownComponent) return knownComponent;
  const RouteScreen: RouteComponent = ({ navigation, route }) => {
    useEffect(
      () =>
        navigation.addListener('transitionEnd', ({ data }) => {
          if (!data.closing) unblockTapsAfterTransition(route.key);
        }),
      [navigation, route.key],
    );
    useEffect(() => () => unblockTapsAfterRemoval(route.key), [route.key]);
    return (
      <ScreenKeyContext value={route.key}>
        <LazyScreen load={load} props={{ navigation, route }} />
      </ScreenKeyContext>
    );
  };
  routeComponents.set(name, RouteScreen);
  return RouteScreen;
}
