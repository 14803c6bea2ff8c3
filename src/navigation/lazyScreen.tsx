/** A route's component: its code is loaded when the route is first opened, and a fault in it stays inside it. */
import { type NavigationProp, type ParamListBase, useRoute } from '@react-navigation/native';
import { Component, type ComponentType, lazy, type ReactNode, Suspense } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { t } from '../shell/i18n';
import { Button } from '../widgets/Button';
import { Owner } from '../widgets/Overlay';
import { Picture } from '../widgets/Picture';
import { Text } from '../widgets/Text';
import { colors } from '../widgets/theme';
import type { RouteName } from './routes';

/** A small page may take `navigation` as it comes; larger screens are made by `asScreen`. */
export interface RouteProps {
  navigation: NavigationProp<ParamListBase>;
  route: { key: string };
}
export type Loader = () => Promise<{ default: ComponentType<RouteProps> }>;
export type Screens = Partial<Record<RouteName, Loader>>;

/** Stands where a screen is still to come. */
function Placeholder() {
  const { name } = useRoute();
  return (
    <View style={styles.middle} testID="placeholder">
      <Picture name="construction" size={56} color={colors.offline} />
      <Text style={styles.name}>{name}</Text>
    </View>
  );
}

class Fence extends Component<{ children: ReactNode }, { broken: boolean }> {
  override state = { broken: false };
  static getDerivedStateFromError = () => ({ broken: true });
  override componentDidCatch(error: unknown): void {
    console.error('screen', error);
  }
  override render() {
    if (!this.state.broken) return this.props.children;
    return (
      <View style={styles.middle}>
        <Picture name="warning" size={56} color={colors.offline} />
        <Button text={t('TIANJIA重试')} onPress={() => this.setState({ broken: false })} />
      </View>
    );
  }
}

const Loading = () => (
  <View style={styles.middle}>
    <ActivityIndicator color={colors.accent} size="large" />
  </View>
);

type Route = (props: RouteProps) => ReactNode;
const made = new Map<string, Route>();

export function screenOf(name: RouteName, load: Loader | undefined): Route {
  const known = made.get(name);
  if (known) return known;
  const Content = load ? lazy(load) : Placeholder;
  const Screen: Route = ({ navigation, route }) => (
    <Owner value={route.key}>
      <Fence>
        <Suspense fallback={<Loading />}>
          <Content navigation={navigation} route={route} />
        </Suspense>
      </Fence>
    </Owner>
  );
  made.set(name, Screen);
  return Screen;
}

const styles = StyleSheet.create({
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 16, backgroundColor: colors.page },
  name: { color: colors.quiet, fontSize: 14 },
});
