/** Loads a component and renders it. If either fails, shows a retry button, and the rest of the app keeps working. */
import { useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { reloadIfNewBuild } from '../platform/reloadIfNewBuild';
import { runAfter } from '../platform/timers';
import { t } from '../shell/i18n';
import { Button } from '../widgets/buttons/Button';
import { ErrorBoundary } from '../widgets/ErrorBoundary';
import { Icon } from '../widgets/Icon';
import { colors } from '../widgets/theme';
import { loadComponent, getLoadedComponent, type Loader } from './loadComponent';

export const LazyScreen = <Props extends object>(props: { load: Loader<Props>; props: Props }) => (
  <ErrorBoundary name="screen" fallback={renderRetry}>
    <LazyContent {...props} />
  </ErrorBoundary>
);

// Not `lazy` with `Suspense`, because React delays content that has just been loaded by 0.3 s.
function LazyContent<Props extends object>({ load, props }: { load: Loader<Props>; props: Props }) {
  const [LoadedComponent, setLoadedComponent] = useState(() => getLoadedComponent(load));
  const [failure, setFailure] = useState<unknown>();
  useEffect(() => {
    loadComponent(load).then(
      component => setLoadedComponent(() => component),
      (error: unknown) => void reloadIfNewBuild().finally(() => setFailure(error)),
    );
  }, [load]);
  if (failure) throw failure;
  return LoadedComponent ? <LoadedComponent {...props} /> : <LoadingSpinner />;
}

const renderRetry = (onRetry: () => void) => (
  <View style={styles.centered}>
    <Icon name="warning" size={56} color={colors.faint} />
    <Button text={t('TIANJIA重试')} onPress={onRetry} />
  </View>
);

/** The delay before the spinner appears, in ms. During a shorter wait, it would only flash. */
const spinnerDelay = 300;
function LoadingSpinner() {
  const [isVisible, setIsVisible] = useState(false);
  useEffect(() => runAfter(spinnerDelay, () => setIsVisible(true)), []);
  return (
    <View style={styles.centered}>{isVisible ? <ActivityIndicator color={colors.accent} size="large" /> : null}</View>
  );
}

const styles = StyleSheet.create({
  centered: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 16, backgroundColor: colors.page },
});
