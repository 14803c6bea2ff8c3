/** A countdown's text: all that its tick redraws. */
import { observer } from 'mobx-react-lite';
import { StyleSheet } from 'react-native';

import { Text } from '../Text';
import type { Countdown } from './Countdown';
import { font } from '../theme';

/** `idle` stands there while nothing runs. */
export const TimeCountdown = observer(({ countdown, idleText }: { countdown: Countdown; idleText: string }) => (
  <Text role="timer" numberOfLines={1} style={styles.time}>
    {countdown.text ?? idleText}
  </Text>
));

const styles = StyleSheet.create({
  time: { fontSize: font.large, lineHeight: 30, fontWeight: '600', fontVariant: ['tabular-nums'] },
});
