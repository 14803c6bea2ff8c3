/** Draws what is loaded only when it is needed. A fault in it, or on its way, stays inside and can be tried again. */
import { useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { followNewBuild } from '../platform/newBuild';
import { later } from '../platform/waiting';
import { t } from '../shell/i18n';
import { Button } from '../widgets/buttons/Button';
import { Fence } from '../widgets/Fence';
import { Picture } from '../widgets/Picture';
import { colors } from '../widgets/theme';
import { contentOf, loadedOf, type Loader } from './code';

export const Loaded = <Props extends object>(props: { load: Loader<Props>; props: Props }) => (
  <Fence name="screen" instead={retry}>
    <Content {...props} />
  </Fence>
);

// Not `lazy` and `Suspense`: React holds back what has just been loaded for a third of a second.
function Content<Props extends object>({ load, props }: { load: Loader<Props>; props: Props }) {
  const [Ready, setReady] = useState(() => loadedOf(load));
  const [failure, setFailure] = useState<unknown>();
  useEffect(() => {
    contentOf(load).then(
      content => setReady(() => content),
      (error: unknown) => void followNewBuild().finally(() => setFailure(error)),
    );
  }, [load]);
  if (failure) throw failure;
  return Ready ? <Ready {...props} /> : <Loading />;
}

const retry = (again: () => void) => (
  <View style={styles.middle}>
    <Picture name="warning" size={56} color={colors.faint} />
    <Button text={t('TIANJIA重试')} onPress={again} />
  </View>
);

/** A short wait shows nothing: a spinner that only flashes is worse. */
const patience = 300;
function Loading() {
  const [long, setLong] = useState(false);
  useEffect(() => later(patience, () => setLong(true)), []);
  return <View style={styles.middle}>{long ? <ActivityIndicator color={colors.accent} size="large" /> : null}</View>;
}

const styles = StyleSheet.create({
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 16, backgroundColor: colors.page },
});
