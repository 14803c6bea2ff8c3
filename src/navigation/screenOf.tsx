/** What a route shows: its screen, whose code is loaded when the route is first opened. */
import type { NavigationProp, ParamListBase } from '@react-navigation/native';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { Owner } from '../widgets/overlay/Overlay';
import { Picture } from '../widgets/Picture';
import { Text } from '../widgets/Text';
import { colors } from '../widgets/theme';
import { Loaded, type Loader } from './Loaded';
import type { RouteName } from './routes';

/** A small page may take `navigation` as it comes; larger screens are made by `asScreen`. */
export interface RouteProps {
  navigation: NavigationProp<ParamListBase>;
  route: { key: string };
}
export type Screens = Partial<Record<RouteName, Loader<RouteProps>>>;

/** Stands where a screen is still to come. */
const Placeholder = ({ name }: { name: string }) => (
  <View style={styles.middle} testID="placeholder">
    <Picture name="construction" size={56} color={colors.offline} />
    <Text style={styles.name}>{name}</Text>
  </View>
);

type Route = (props: RouteProps) => ReactNode;
const made = new Map<string, Route>();

export function screenOf(name: RouteName, load: Loader<RouteProps> | undefined): Route {
  const known = made.get(name);
  if (known) return known;
  const Screen: Route = ({ navigation, route }) => (
    <Owner value={route.key}>
      {load ? <Loaded load={load} props={{ navigation, route }} /> : <Placeholder name={name} />}
    </Owner>
  );
  made.set(name, Screen);
  return Screen;
}

const styles = StyleSheet.create({
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 16, backgroundColor: colors.page },
  name: { color: colors.quiet, fontSize: 14 },
});
