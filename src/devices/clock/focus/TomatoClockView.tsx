/**
 * The running focus timer. The ring, the time and the cycle icons change often, so each of them is a separate observer.
 */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { createScreen } from '../../../navigation/createScreen';
import { formatBase60 } from '../../../shell/dates';
import { t } from '../../../shell/i18n';
import { usePageSize } from '../../../widgets/usePageSize';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { Icon, type IconName } from '../../../widgets/Icon';
import { Page } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { OfflineView } from '../../kit/page/OfflineView';
import { dimmedOpacity, planName } from './plans';
import { TomatoClock } from './TomatoClock';

interface Props {
  screen: TomatoClock;
}

function TomatoClockView({ screen }: Props) {
  const { state } = screen;
  const { width, height } = usePageSize();
  const { bottom } = useSafeAreaInsets();
  const isRunning = state.data.state === 'running';
  const isResting = state.data.isResting && state.data.state !== 'finished';
  if (!screen.link.state.zaiXian)
    return (
      <Page>
        <OfflineView />
      </Page>
    );
  return (
    <View style={[styles.page, { paddingBottom: bottom }]}>
      <View style={[styles.face, { height: height * 0.55 }]}>
        <CircleProgress screen={screen} size={Math.min(width * 0.65, height * 0.5)} />
        <Text numberOfLines={2} style={[styles.name, { width: width * 0.42 }]}>
          {planName(state.item)}
        </Text>
        <RemainingTime screen={screen} />
        <Text style={styles.phase}>{t(isResting ? 'WEATHER休息中' : 'WEATHER专注中')}</Text>
      </View>
      <CycleIcons screen={screen} />
      <View style={styles.buttons}>
        <RoundButton
          isMain
          icon={isRunning ? 'pause' : 'play'}
          label={t(isRunning ? 'WEATHER暂停' : 'WENDURIZHI开始')}
          onPress={() => screen.togglePause()}
        />
        <RoundButton icon="stop" label={t('WEATHER停止')} onPress={() => screen.confirmStop()} />
        <RoundButton icon="restart" label={t('WEATHER清空')} onPress={() => screen.confirmClear()} />
      </View>
      <CustomModal
        visible={state.pauseModalShow}
        title={t('WEATHER暂停')}
        button1={`  ${t('YAOKONG退出')}  `}
        button2={t('WEATHER继续专注')}
        onCancel={() => screen.navigation.close()}
        onConfirm={() => screen.sendControlCommand('start')}
        onBackKey={() => (state.pauseModalShow = false)}
      >
        {t('WEATHER暂停提示')}
      </CustomModal>
    </View>
  );
}

/**
 * Shows the progress as a ring. First its left half fills from the left edge, then its right half from the right edge.
 */
const CircleProgress = observer(({ screen, size }: Props & { size: number }) => {
  const { progress } = screen.state;
  const circle = { width: size, height: size, borderRadius: size / 2 };
  const renderHalf = (side: 'left' | 'right', fraction: number) => (
    <View style={[styles.window, { [side]: 0, width: (fraction * size) / 2 }]}>
      <View style={[styles.ring, styles.arc, circle, { [side]: 0 }]} />
    </View>
  );
  return (
    <View style={[styles.dial, circle]}>
      <View style={[styles.ring, circle]} />
      {renderHalf('left', Math.min(1, 2 * progress))}
      {renderHalf('right', Math.max(0, 2 * progress - 1))}
    </View>
  );
});

const RemainingTime = observer(({ screen }: Props) => {
  const seconds = Math.max(0, Math.trunc(screen.state.durationTime));
  return (
    <Text role="timer" style={styles.time}>
      {formatBase60(seconds)}
    </Text>
  );
});

/** Four icons for the focus periods of a set. The current one blinks. */
const CycleIcons = observer(({ screen }: Props) => {
  const { data, opacity } = screen.state;
  const getOpacity = (cycle: number) => {
    if (cycle === data.cycle) return opacity;
    // The last icon never counts as completed, because a new set starts after it.
    const isCompleted = cycle < data.cycle && cycle < 3;
    return isCompleted ? 1 : dimmedOpacity;
  };
  return (
    <View style={styles.cycles}>
      {[0, 1, 2, 3].map(cycle => (
        <View key={cycle} style={{ opacity: getOpacity(cycle) }}>
          <Icon name="tomato" size={30} color="#f0553f" />
        </View>
      ))}
    </View>
  );
});

const RoundButton = (props: { icon: IconName; label: string; isMain?: boolean; onPress: () => void }) => (
  <Touch label={props.label} onPress={props.onPress} style={[styles.button, props.isMain && styles.main]}>
    <Icon name={props.icon} size={30} color={colors.card} />
  </Touch>
);

export default createScreen(TomatoClock, TomatoClockView);

const track = '#262628';

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: '#000' },
  face: { alignItems: 'center', justifyContent: 'center', gap: 4 },
  dial: { position: 'absolute' },
  ring: { position: 'absolute', borderWidth: 8, borderColor: track },
  arc: { borderColor: colors.accent },
  window: { position: 'absolute', top: 0, bottom: 0, overflow: 'hidden' },
  name: { color: colors.card, fontSize: font.text, textAlign: 'center' },
  time: { color: colors.card, fontSize: font.giant, fontWeight: '700', fontVariant: ['tabular-nums'] },
  phase: { color: colors.onDark, fontSize: font.text },
  cycles: { flexDirection: 'row', justifyContent: 'center', gap: 18 },
  buttons: { flex: 1, flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 28 },
  button: {
    width: 64,
    height: 64,
    borderRadius: 32,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: track,
  },
  main: { backgroundColor: colors.accent },
});
