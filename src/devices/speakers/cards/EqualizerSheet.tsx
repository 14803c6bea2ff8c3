/** The sheet with the equaliser's ten bands. Each slider sends all gains, so they wait until the speaker has told its own. */
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Sheet } from '../../../widgets/overlay/Sheet';
import { UprightSlider } from '../../../widgets/slider/UprightSlider';
import { useDraggedText } from '../../../widgets/slider/useDraggedText';
import { Text } from '../../../widgets/Text';
import { colors, font, space } from '../../../widgets/theme';

const bands = ['50', '250', '1K', '2K', '4K', '8K', '10K', '12K', '16K', '20K'];
const axis = ['+8db', '0db', '-8db'];
const height = 200;

export interface EqualizerSheetProps {
  visible: boolean;
  /** In dB, the lowest band first; none until the speaker has told. It may have fewer than ten. */
  gains: readonly number[];
  onBand: (band: number, gain: number) => void;
  onReset: () => void;
  onClose: () => void;
}

export const EqualizerSheet = ({ visible, gains, onBand, onReset, onClose }: EqualizerSheetProps) => (
  <Sheet visible={visible} title={t('LANYA均衡器调节')} onClose={onClose}>
    <View style={styles.bands}>
      <View style={styles.axis}>
        {axis.map(label => (
          <Text key={label} style={styles.small}>
            {label}
          </Text>
        ))}
      </View>
      {bands.map((label, n) => (
        <View key={label} style={styles.band}>
          {gains.length && n >= gains.length ? null : (
            <Band label={label} gain={gains[n]} onSlidingComplete={to => onBand(n, to)} />
          )}
          <Text style={[styles.small, styles.line]}>{label}</Text>
        </View>
      ))}
    </View>
    <Button tone="quiet" text={t('LANYA重置')} onPress={onReset} />
  </Sheet>
);

function Band({
  label,
  gain,
  onSlidingComplete,
}: {
  label: string;
  gain: number | undefined;
  onSlidingComplete: (to: number) => void;
}) {
  const { text: dragged, handlers } = useDraggedText({ textOf: String, onSlidingComplete, dropsAtOnce: true });
  return (
    <>
      <Text style={[styles.gain, styles.line]} testID="gain">
        {dragged ?? gain ?? '--'}
      </Text>
      <UprightSlider
        label={label}
        height={height}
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

const styles = StyleSheet.create({
  bands: { flexDirection: 'row', alignItems: 'flex-end', marginHorizontal: -6, marginBottom: space },
  axis: { height, marginBottom: 28, paddingVertical: 3, justifyContent: 'space-between', alignItems: 'flex-end' },
  band: { flex: 1 },
  line: { lineHeight: 28, textAlign: 'center' },
  small: { fontSize: font.tiny, lineHeight: 14, color: colors.quiet },
  gain: { fontSize: font.small, fontWeight: '600', fontVariant: ['tabular-nums'] },
});
