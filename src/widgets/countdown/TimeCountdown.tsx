/** Shows the time of a countdown. It is a component of its own, so that only this text is redrawn every second. */
import { observer } from 'mobx-react-lite';
import { StyleSheet } from 'react-native';

import { Text } from '../Text';
import type { Countdown } from './Countdown';
import { font } from '../theme';

/** `idleText` is shown until `countdown.setSeconds` is called with a number. */
export const TimeCountdown = observer(({ countdown, idleText }: { countdown: Countdown; idleText: string }) => (
  <Text role="timer" numberOfLines={1} style={styles.time}>
    {countdown.text ?? idleText}
  </Text>
));

const styles = StyleSheet.create({
  time: { fontSize: font.large, lineHeight: 30, fontWeight: '600', fontVariant: ['tabular-nums'] },
});
