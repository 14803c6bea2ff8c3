/** What a sensor measures, and the marks that stand around it. */
import { StyleSheet, View } from 'react-native';

import { Pulse } from '../../../platform/display/Pulse';
import { Picture } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import type { WorkState } from '../readings/workStates';
import { WorkPicture } from './WorkPicture';

interface BigReadingProps {
  value: string | undefined;
  unit?: string;
  small?: boolean;
  /** It is no measurement. */
  plain?: boolean;
  testID?: string;
}

export const BigReading = ({ value = '--', unit, small, plain, testID = 'reading' }: BigReadingProps) => (
  <Text style={[styles.reading, small && styles.small, plain && styles.plain]} testID={testID}>
    {value}
    <Text style={[styles.unit, small && styles.smallUnit]}>{unit}</Text>
  </Text>
);

export const CalibrateMark = ({ label, onPress }: { label: string; onPress: () => void }) => (
  <Touch label={label} onPress={onPress} reach={6} style={styles.calibrate}>
    <Picture name="calibrate" size={18} color={colors.accentDeep} />
  </Touch>
);

export const AlarmMark = ({ label }: { label: string }) => (
  <View accessible role="img" aria-label={label}>
    <Pulse>
      <Picture name="warning" size={22} color={colors.bad} />
    </Pulse>
  </View>
);

export const Work = ({ work, text }: { work: Omit<WorkState, 'text'>; text: string }) => (
  <>
    <WorkPicture {...work} size={28} />
    <Text style={styles.work} testID="work-state">
      {text}
    </Text>
  </>
);

const styles = StyleSheet.create({
  reading: {
    fontSize: font.huge,
    lineHeight: 46,
    fontWeight: '600',
    color: colors.accentDeep,
    fontVariant: ['tabular-nums'],
  },
  small: { fontSize: font.large, lineHeight: 36 },
  plain: { color: colors.text },
  unit: { fontSize: font.title, fontWeight: '400', color: colors.quiet },
  smallUnit: { fontSize: font.small },
  calibrate: {
    width: 32,
    height: 32,
    borderRadius: 16,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accentSoft,
  },
  work: { fontSize: font.small, color: colors.quiet, textAlign: 'center' },
});
