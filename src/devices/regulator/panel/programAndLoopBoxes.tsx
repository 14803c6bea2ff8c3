/** The boxes for the program and the loop that a regulator is running, with the buttons to pause and stop them. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { joinTexts, t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import type { Countdown } from '../../../widgets/countdown/Countdown';
import { TimeCountdown } from '../../../widgets/countdown/TimeCountdown';
import { Text } from '../../../widgets/Text';
import { colors, font, radius } from '../../../widgets/theme';
import type { Loop } from '../status';
import type { Panel } from './Panel';

const RunInfo = ({ run, countdown, idleText }: { run: Loop | undefined; countdown: Countdown; idleText: string }) => (
  <View>
    <Text numberOfLines={2} style={[styles.name, run && styles.running]}>
      {run?.name ?? t('未运行')}
    </Text>
    <View style={styles.line}>
      <TimeCountdown countdown={countdown} idleText={idleText} />
      <Text style={styles.small}>{joinTexts(t('循环'), ':', run?.cycles ?? '--')}</Text>
    </View>
  </View>
);

export const LoopBox = ({ panel, loop }: { panel: Panel; loop: Loop }) => (
  <View style={[styles.box, styles.loop]} testID="loop">
    <RunInfo run={loop} countdown={panel.loopTime} idleText={panel.options.idleTimeText} />
    <Button
      tone="quiet"
      icon="stop"
      text={t('DIANYUANAI终止')}
      onPress={() => panel.stopLoop()}
      style={styles.button}
    />
  </View>
);

export const ProgramBox = observer(({ panel }: { panel: Panel }) => {
  const { program, offersResume } = panel.status;
  const { displayedUnit } = panel;
  return (
    <View style={[styles.box, styles.program]} testID="program">
      <RunInfo run={program} countdown={panel.programTime} idleText={panel.options.idleTimeText} />
      {program?.isWaiting ? (
        <Text style={styles.small}>{t('循环等待中')}</Text>
      ) : (
        <View style={styles.line}>
          <Text style={styles.small}>{joinTexts(t('K8开始'), ':', program?.start ?? '--', displayedUnit)}</Text>
          <Text style={styles.small}>{joinTexts(t('K8停止'), ':', program?.stop ?? '--', displayedUnit)}</Text>
        </View>
      )}
      <View style={styles.buttons}>
        <Button
          tone="quiet"
          icon={offersResume ? 'play' : 'pause'}
          text={t(offersResume ? '继续' : 'DIANYUANAI暂停')}
          onPress={() => panel.togglePause()}
          style={[styles.button, styles.half]}
        />
        <Button
          tone="quiet"
          icon="stop"
          text={t('DIANYUANAI终止')}
          onPress={() => panel.stopProgram()}
          style={[styles.button, styles.half]}
        />
      </View>
    </View>
  );
});

const styles = StyleSheet.create({
  box: { gap: 8, padding: 12, borderRadius: radius.field, borderWidth: 1, borderColor: colors.line },
  loop: { flex: 1 },
  program: { marginTop: 12 },
  name: { color: colors.quiet, marginBottom: 2 },
  running: { color: colors.accentDeep, fontWeight: '600' },
  line: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'baseline',
    justifyContent: 'space-between',
    columnGap: 12,
  },
  small: { color: colors.quiet, fontSize: font.small, fontVariant: ['tabular-nums'] },
  buttons: { flexDirection: 'row', gap: 8, marginTop: 2 },
  button: { height: 40, paddingHorizontal: 4, gap: 4 },
  half: { flex: 1 },
});
