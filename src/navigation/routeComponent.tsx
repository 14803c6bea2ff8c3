/** What a route shows: its screen, whose code is loaded when the route is first opened. */
import type { ParamListBase } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { type ReactNode, useEffect } from 'react';

import { ScreenKeyContext } from '../widgets/overlay/Overlay';
import type { Loader } from './loadComponent';
import { LazyScreen } from './LazyScreen';
import type { RouteName, ShownRoute } from './routes';
import { onSlideEnd, onScreenRemoved } from './slides';

/** A small page may take `navigation` as it comes; larger screens are made by `asScreen`. */
export interface RouteProps {
  navigation: StackNavigationProp<ParamListBase>;
  route: { key: string };
}
export type ScreenLoaders = Record<ShownRoute, Loader<RouteProps>> & Partial<Record<RouteName, Loader<RouteProps>>>;
export type GetLoader = (name: ShownRoute) => Loader<RouteProps>;

type RouteComponent = (props: RouteProps) => ReactNode;
const routeComponents = new Map<string, RouteComponent>();

export function routeComponent(name: ShownRoute, load: Loader<RouteProps>): RouteComponent {
  const knownComponent = routeComponents.get(name);
  if (knownComponent) return knownComponent;
  const RouteScreen: RouteComponent = ({ navigation, route }) => {
    useEffect(
      () => navigation.addListener('transitionEnd', ({ data }) => data.closing || onSlideEnd(route.key)),
      [navigation, route.key],
    );
    useEffect(() => () => onScreenRemoved(route.key), [route.key]);
    return (
      <ScreenKeyContext value={route.key}>
        <LazyScreen load={load} props={{ navigation, route }} />
      </ScreenKeyContext>
    );
  };
  routeComponents.set(name, RouteScreen);
  return RouteScreen;
}
