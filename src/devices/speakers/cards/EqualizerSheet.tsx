/**
 * The sheet with the ten bands of the equalizer. Each change sends the gains of all bands, so the sliders are disabled
 * until the speaker has reported its gains.
 */
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Sheet } from '../../../widgets/overlay/Sheet';
import { VerticalSlider } from '../../../widgets/slider/VerticalSlider';
import { useSliderLabel } from '../../../widgets/slider/useSliderLabel';
import { Text } from '../../../widgets/Text';
import { colors, font, cardPadding } from '../../../widgets/theme';

/**
 * The position in this array is the band number: it selects the gain in `gains` and goes to
 * `onBandChange`. Reordering the labels would therefore change which band a slider controls. The
 * labels are also the React keys, so they must be unique.
 */
const bandLabels = ['50', '250', '1K', '2K', '4K', '8K', '10K', '12K', '16K', '20K'];
/**
 * Listed from top to bottom. The texts are fixed, so change them together with the limits of the
 * slider in `BandSlider`.
 */
const axisLabels = ['+8db', '0db', '-8db'];
/**
 * Shared by the axis and the sliders, so that the axis labels stay level with the slider
 * positions.
 */
const sliderHeight = 200;

export interface EqualizerSheetProps {
  visible: boolean;
  /**
   * The gain of each band from the lowest to the highest, in dB. Empty until the speaker reports them. Some speakers
   * have fewer bands.
   */
  gains: readonly number[];
  /**
   * `band` counts from 0. The call carries one band, so the parent has to combine it with the
   * other gains.
   */
  onBandChange: (band: number, gain: number) => void;
  onReset: () => void;
  onClose: () => void;
}

export const EqualizerSheet = ({ visible, gains, onBandChange, onReset, onClose }: EqualizerSheetProps) => (
  <Sheet visible={visible} title={t('LANYA均衡器调节')} onClose={onClose}>
    <View style={styles.bands}>
      <View style={styles.axis}>
        {axisLabels.map(label => (
          <Text key={label} style={styles.small}>
            {label}
          </Text>
        ))}
      </View>
      {bandLabels.map((label, band) => {
        // With 5 gains, bands 0 to 4 get a slider and bands 5 to 9 keep just their label, so the
        // columns don't move. With no gains yet, the length check makes this false, and ten
        // disabled sliders are shown.
        const isMissingInSpeaker = gains.length > 0 && band >= gains.length;
        return (
          <View key={label} style={styles.band}>
            {isMissingInSpeaker ? null : (
              <BandSlider label={label} gain={gains[band]} onSlidingComplete={newGain => onBandChange(band, newGain)} />
            )}
            <Text style={[styles.small, styles.line]}>{label}</Text>
          </View>
        );
      })}
    </View>
    <Button tone="quiet" text={t('LANYA重置')} onPress={onReset} />
  </Sheet>
);

/**
 * A component of its own because it calls a hook. The number of sliders can drop when the gains
 * arrive, and React doesn't allow the number of hook calls in one component to change between
 * renders.
 */
function BandSlider({
  label,
  gain,
  onSlidingComplete,
}: {
  label: string;
  gain: number | undefined;
  onSlidingComplete: (newGain: number) => void;
}) {
  // `draggedText` wins over `gain` while the hook supplies it. The `??` chain keeps a gain of 0 as
  // '0', and '--' appears just for a missing gain.
  const { text: draggedText, handlers } = useSliderLabel({
    formatValue: String,
    onSlidingComplete,
    hideOnRelease: true,
  });
  return (
    <>
      <Text style={[styles.gain, styles.line]} testID="gain">
        {draggedText ?? gain ?? '--'}
      </Text>
      <VerticalSlider
        label={label}
        height={sliderHeight}
        value={gain ?? 0}
        disabled={gain === undefined}
        minimumValue={-8}
        maximumValue={8}
        step={1}
        {...handlers}
      />
    </>
  );
}

/**
 * The row aligns its columns at the bottom. The axis has a bottom margin of 28, the same as the
 * line height of the band labels, so it ends where the sliders end. In the style arrays `line`
 * comes after `small`, so its 28 replaces the 14.
 */
const styles = StyleSheet.create({
  bands: { flexDirection: 'row', alignItems: 'flex-end', marginHorizontal: -6, marginBottom: cardPadding },
  axis: {
    height: sliderHeight,
    marginBottom: 28,
    paddingVertical: 3,
    justifyContent: 'space-between',
    alignItems: 'flex-end',
  },
  band: { flex: 1 },
  line: { lineHeight: 28, textAlign: 'center' },
  small: { fontSize: font.tiny, lineHeight: 14, color: colors.quiet },
  gain: { fontSize: font.small, fontWeight: '600', fontVariant: ['tabular-nums'] },
});
