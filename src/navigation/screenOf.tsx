/** What a route shows: its screen, whose code is loaded when the route is first opened. */
import type { NavigationProp, ParamListBase } from '@react-navigation/native';
import type { ReactNode } from 'react';

import { Owner } from '../widgets/overlay/Overlay';
import { Loaded, type Loader } from './Loaded';
import type { RouteName, ShownRoute } from './routes';

/** A small page may take `navigation` as it comes; larger screens are made by `asScreen`. */
export interface RouteProps {
  navigation: NavigationProp<ParamListBase>;
  route: { key: string };
}
export type Screens = Record<ShownRoute, Loader<RouteProps>> & Partial<Record<RouteName, Loader<RouteProps>>>;
export type CodeOf = (name: ShownRoute) => Loader<RouteProps>;

type Route = (props: RouteProps) => ReactNode;
const made = new Map<string, Route>();

export function screenOf(name: ShownRoute, load: Loader<RouteProps>): Route {
  const known = made.get(name);
  if (known) return known;
  const Screen: Route = ({ navigation, route }) => (
    <Owner value={route.key}>
      <Loaded load={load} props={{ navigation, route }} />
    </Owner>
  );
  made.set(name, Screen);
  return Screen;
}
