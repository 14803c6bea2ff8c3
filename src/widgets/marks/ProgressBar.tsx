/** A bar that is filled as far as something has come. */
import { StyleSheet, View } from 'react-native';

import { colors } from '../theme';

/** `progress` is in percent. */
export function ProgressBar({ progress, height }: { progress: number; height: number }) {
  const shape = { height, borderRadius: height / 2 };
  const percent = Math.min(progress, 100);
  return (
    <View role="progressbar" aria-valuenow={Math.round(percent)} style={[styles.track, shape]}>
      <View style={[styles.fill, shape, { width: `${percent}%` }]} />
    </View>
  );
}

const styles = StyleSheet.create({
  track: { overflow: 'hidden', backgroundColor: colors.line },
  fill: { backgroundColor: colors.accent },
});
