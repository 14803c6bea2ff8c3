/** What a route shows: its screen, whose code is loaded when the route is first opened. */
import type { ParamListBase } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { type ReactNode, useEffect } from 'react';

import { Owner } from '../widgets/overlay/Overlay';
import type { Loader } from './code';
import { Loaded } from './Loaded';
import type { RouteName, ShownRoute } from './routes';
import { cameToRest, hasGone } from './slide';

/** A small page may take `navigation` as it comes; larger screens are made by `asScreen`. */
export interface RouteProps {
  navigation: StackNavigationProp<ParamListBase>;
  route: { key: string };
}
export type Screens = Record<ShownRoute, Loader<RouteProps>> & Partial<Record<RouteName, Loader<RouteProps>>>;
export type CodeOf = (name: ShownRoute) => Loader<RouteProps>;

type Route = (props: RouteProps) => ReactNode;
const made = new Map<string, Route>();

export function screenOf(name: ShownRoute, load: Loader<RouteProps>): Route {
  const known = made.get(name);
  if (known) return known;
  const Screen: Route = ({ navigation, route }) => {
    useEffect(
      () => navigation.addListener('transitionEnd', ({ data }) => data.closing || cameToRest(route.key)),
      [navigation, route.key],
    );
    useEffect(() => () => hasGone(route.key), [route.key]);
    return (
      <Owner value={route.key}>
        <Loaded load={load} props={{ navigation, route }} />
      </Owner>
    );
  };
  made.set(name, Screen);
  return Screen;
}
