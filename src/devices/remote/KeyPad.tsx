/** A round pad with the receiver's three keys, and a hint that a long press starts the learning. */
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { joinTexts, t } from '../../shell/i18n';
import { Card } from '../../widgets/Page';
import { Icon } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { type Key, OFF, ON, STOP } from './KeyPress';
import type { Receiver } from './Receiver';

export const keyNames = { [ON]: 'YAOKONG开启', [STOP]: 'YAOKONG暂停', [OFF]: 'YAOKONG关闭' } as const;
const keyIcons = { [ON]: 'keyUp', [STOP]: 'pause', [OFF]: 'keyDown' } as const;

/**
 * A delay that never passes, in ms (about 12 days). Only the stop key needs `onLongPress`. The other keys have it too,
 * with this delay, because browsers open a context menu on a long press of an element without it.
 */
const unreachableDelay = 2 ** 30;

const PadKey = observer(({ receiver, code }: { receiver: Receiver; code: Key }) => {
  const { keys, state } = receiver;
  const isRunning = state.runningOrder === code;
  const isStop = code === STOP;
  const name = t(keyNames[code]);
  return (
    <Touch
      label={name}
      onPressIn={() => keys.openLongPressTip(code)}
      onPressOut={() => keys.closeLongPressTip()}
      onPress={() => keys.handleTap(code)}
      onLongPress={() => keys.onLongPress(code)}
      delayLongPress={isStop ? 5000 : unreachableDelay}
      style={isStop ? styles.stop : [styles.key, code === OFF && styles.lower]}
      testID={`key-${code}`}
    >
      {isRunning ? (
        <ActivityIndicator size={32} color={isStop ? colors.card : colors.accent} testID={`running-${code}`} />
      ) : (
        <Icon name={keyIcons[code]} size={isStop ? 40 : 32} color={isStop ? colors.card : colors.accent} />
      )}
      {isStop ? null : <Text style={styles.name}>{name}</Text>}
    </Touch>
  );
});

export const KeyPad = observer(({ receiver }: { receiver: Receiver }) => {
  const { keys } = receiver;
  const { studyStat, studyTime } = keys.state;
  // If the pad disappears during a press, `onPressOut` doesn't run.
  useEffect(() => () => keys.closeLongPressTip(), [keys]);
  return (
    <Card style={styles.card}>
      <View style={styles.hintLine}>
        <Text aria-live="polite" style={[styles.hint, studyStat && styles.counting]} testID="key-hint">
          {studyStat ? joinTexts(t('YAOKONG锁键学习中1'), studyTime, t('YAOKONG锁键学习中2')) : t('YAOKONG锁键学习')}
        </Text>
      </View>
      <View style={styles.pad}>
        <PadKey receiver={receiver} code={ON} />
        <PadKey receiver={receiver} code={STOP} />
        <PadKey receiver={receiver} code={OFF} />
      </View>
    </Card>
  );
});

const size = 252;
const styles = StyleSheet.create({
  card: { alignItems: 'center', paddingBottom: 24, userSelect: 'none' },
  // High enough for the longer text. Otherwise the keys would move during a press.
  hintLine: { height: 60, justifyContent: 'center' },
  hint: { fontSize: font.small, lineHeight: 19, textAlign: 'center', color: colors.quiet },
  counting: { fontWeight: '600', color: colors.accentDeep },
  pad: {
    width: size,
    height: size,
    borderRadius: size / 2,
    alignItems: 'center',
    backgroundColor: colors.page,
    borderWidth: 1,
    borderColor: colors.border,
  },
  key: { flex: 1, width: 168, alignItems: 'center', justifyContent: 'center' },
  lower: { flexDirection: 'column-reverse' },
  stop: {
    width: 84,
    height: 84,
    borderRadius: 42,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accent,
    boxShadow: '0 6px 18px rgba(233,143,54,0.4)',
  },
  name: { fontSize: font.text, fontWeight: '600' },
});
