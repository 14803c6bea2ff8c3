/**
 * The player of a speaker: the current track, the buttons, and a control for the volume. The volume has either a slider
 * or two buttons.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import {
  MinusIcon,
  PauseIcon,
  PlayIcon,
  PlusIcon,
  StepBackwardIcon,
  StepForwardIcon,
  VolumeOffIcon,
  VolumeUpIcon,
} from '../../../widgets/bluetooth/BleIcons';
import { Card } from '../../../widgets/Page';
import { Pill } from '../../../widgets/indicators/Pill';
import { Slider } from '../../../widgets/slider/Slider';
import { useSliderLabel } from '../../../widgets/slider/useSliderLabel';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch, type TouchProps } from '../../../widgets/Touch';

/**
 * The caller's style comes last and so overrides the base. For example, `play` turns the 52 by 52
 * button into one of 72 by 72.
 */
const RoundButton = ({ style, ...touchProps }: TouchProps) => <Touch {...touchProps} style={[styles.round, style]} />;

export interface PlayerCardProps {
  /** Only for speakers that report the name of the current track. */
  nowPlaying?: { track: string; source: string; modes: string };
  /**
   * `undefined` until the speaker reports it. The play button is disabled until then, because it toggles this state.
   */
  isPlaying: boolean | undefined;
  onPrevious: () => void;
  /**
   * Carries no target state, so the parent has to derive it from its own `isPlaying`.
   */
  onTogglePlay: () => void;
  onNext: () => void;
  /** The control for the volume: a `VolumeSlider` or a `VolumeStepper`. */
  children: ReactNode;
}

/**
 * The play button has three states. `undefined` shows the play icon on a disabled button, `false`
 * shows the same icon on an enabled one, and `true` shows the pause icon. The icon doesn't change
 * on the press itself, but when the parent passes a new `isPlaying`. An empty `modes` leaves out
 * its text, so no gap remains beside the source.
 */
export const PlayerCard = ({ nowPlaying, isPlaying, onPrevious, onTogglePlay, onNext, children }: PlayerCardProps) => (
  <Card style={styles.card}>
    {nowPlaying ? (
      <View style={styles.now} testID="now-playing">
        <Text numberOfLines={2} style={styles.track}>
          {nowPlaying.track}
        </Text>
        <View style={styles.line}>
          <Pill text={nowPlaying.source} tone="accent" />
          {nowPlaying.modes ? <Text style={[styles.caption, styles.modes]}>{nowPlaying.modes}</Text> : null}
        </View>
      </View>
    ) : null}
    <View style={styles.buttons}>
      <RoundButton label={t('上一曲')} onPress={onPrevious}>
        <StepBackwardIcon size={22} color={colors.text} />
      </RoundButton>
      <RoundButton
        label={t(isPlaying ? '暂停播放' : '开始播放')}
        disabled={isPlaying === undefined}
        onPress={onTogglePlay}
        style={styles.play}
      >
        {isPlaying ? <PauseIcon size={30} /> : <PlayIcon size={30} color={colors.card} />}
      </RoundButton>
      <RoundButton label={t('下一曲')} onPress={onNext}>
        <StepForwardIcon size={22} color={colors.text} />
      </RoundButton>
    </View>
    <View style={styles.volume}>{children}</View>
  </Card>
);

/**
 * Shared by both controls. They test it with `??`, so a volume of 0 is shown as 0 and not as
 * missing.
 */
interface VolumeProps {
  /** `undefined` until the speaker reports it. */
  volume: number | undefined;
}

interface VolumeSliderProps extends VolumeProps {
  onSlidingStart?: () => void;
  /**
   * Gets the chosen volume, from 0 to 30. The slider itself doesn't store it, so the parent has to
   * pass it back as `volume`.
   */
  onSlidingComplete: (volume: number) => void;
  onSlidingCancel?: () => void;
}

/**
 * The caption shows the dragged value first, then `volume`, then '--'. If the volume is 12 and the
 * hook reports '15' during a drag, the caption reads 15, and it returns to `volume` once the
 * hook's text is gone. While the volume is unknown, the slider rests at 0, but the caption says
 * '--', so that the position isn't taken for a reading.
 */
export function VolumeSlider({ volume, ...callbacks }: VolumeSliderProps) {
  // The order matters: the properties after the spread replace those of the caller that have the
  // same name.
  const { text: draggedText, handlers } = useSliderLabel({
    ...callbacks,
    formatValue: String,
    hideOnRelease: true,
    // Gives the hook a function even if the caller passed none, in which case the call does
    // nothing.
    onSlidingCancel: () => callbacks.onSlidingCancel?.(),
  });
  return (
    <View>
      <View style={styles.slider}>
        <VolumeOffIcon size={18} />
        <View style={styles.fill}>
          <Slider
            label={t('LANYA当前音量')}
            value={volume ?? 0}
            maximumValue={30}
            {...handlers}
            testID="volume-slider"
          />
        </View>
        <VolumeUpIcon size={18} />
      </View>
      <Text style={styles.caption} testID="volume">
        {`${t('LANYA当前音量')} ${draggedText ?? volume ?? '--'}`}
      </Text>
    </View>
  );
}

/**
 * The buttons just report a press. The number stays until the parent passes a new `volume`, and
 * nothing here stops at a lowest or highest value, so limits are up to the parent or the speaker.
 */
export const VolumeStepper = ({
  volume,
  onVolumeDown,
  onVolumeUp,
}: VolumeProps & { onVolumeDown: () => void; onVolumeUp: () => void }) => (
  <View style={styles.buttons}>
    <RoundButton label={t('音量减')} onPress={onVolumeDown} style={styles.step}>
      <MinusIcon />
    </RoundButton>
    <View style={styles.reading} testID="volume">
      <Text style={styles.number}>{volume ?? '--'}</Text>
      <Text style={styles.caption}>{t('LANYA当前音量')}</Text>
    </View>
    <RoundButton label={t('音量加')} onPress={onVolumeUp} style={styles.step}>
      <PlusIcon />
    </RoundButton>
  </View>
);

/**
 * The radius of `round` is more than half of the largest button (72 / 2 = 36), so the buttons are
 * circles in each of the three sizes without a radius of their own. `modes` may shrink, so a long
 * text wraps within the line and doesn't run past the card.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  card: { paddingTop: 20, paddingBottom: 14, gap: 14 },
  now: { alignItems: 'center', gap: 8 },
  track: { fontSize: font.title, fontWeight: '600', textAlign: 'center' },
  line: { maxWidth: '100%', flexDirection: 'row', alignItems: 'center', gap: 8 },
  modes: { flexShrink: 1 },
  caption: { fontSize: font.small, color: colors.quiet, textAlign: 'center', fontVariant: ['tabular-nums'] },
  buttons: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 28 },
  round: {
    width: 52,
    height: 52,
    borderRadius: 99,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.page,
  },
  play: { width: 72, height: 72, backgroundColor: colors.accent },
  step: { width: 44, height: 44 },
  // The same height for the slider and for the buttons.
  volume: { minHeight: 68, justifyContent: 'center' },
  slider: { marginBottom: 6, flexDirection: 'row', alignItems: 'center', gap: 20 },
  reading: { minWidth: 80, alignItems: 'center' },
  number: { fontSize: font.large, fontWeight: '600', fontVariant: ['tabular-nums'] },
});
