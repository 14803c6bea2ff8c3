/** The large reading of a sensor, and the icons and buttons around it. */
import { StyleSheet, View } from 'react-native';

import { Pulse } from '../../../platform/display/Pulse';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import type { WorkState } from '../readings/workStates';
import { WorkStateIcon } from './WorkStateIcon';

interface BigReadingProps {
  /**
   * `undefined` shows as `--`. An empty text stays empty, since the default only replaces
   * `undefined`.
   */
  value: string | undefined;
  /**
   * Follows the value without a space, also after `--`: `23.5` and `V` give `23.5V`.
   */
  unit?: string;
  small?: boolean;
  /** Uses the normal text color, for a value that isn't a measurement. */
  plain?: boolean;
  testID?: string;
}

/**
 * The unit is nested in the text of the value, so both flow as one text on a common baseline.
 * `plain` changes only the value, as the unit has a color of its own.
 */
export const BigReading = ({ value = '--', unit, small, plain, testID = 'reading' }: BigReadingProps) => (
  <Text style={[styles.reading, small && styles.small, plain && styles.plain]} testID={testID}>
    {value}
    <Text style={[styles.unit, small && styles.smallUnit]}>{unit}</Text>
  </Text>
);

/** A button beside a reading that opens the calibration of its sensor. */
export const CalibrateIconButton = ({ label, onPress }: { label: string; onPress: () => void }) => (
  <Touch label={label} onPress={onPress} hitSlop={6} style={styles.calibrateButton}>
    <Icon name="calibrate" size={18} color={colors.accentDeep} />
  </Touch>
);

/**
 * The outer view is a single element for screen readers, which read `label` in place of the icon.
 */
export const AlarmIcon = ({ label }: { label: string }) => (
  <View accessible role="img" aria-label={label}>
    <Pulse>
      <Icon name="warning" size={22} color={colors.bad} />
    </Pulse>
  </View>
);

/**
 * Returns a fragment, so the parent lays out the icon and the text. `size` stands after the spread
 * so that it wins over a `size` in `workState`.
 */
export const WorkStateLabel = ({ workState, text }: { workState: Omit<WorkState, 'text'>; text: string }) => (
  <>
    <WorkStateIcon {...workState} size={28} />
    <Text style={styles.workStateText} testID="work-state">
      {text}
    </Text>
  </>
);

/**
 * The variants hold only what differs from `reading` and `unit`, so they must come after them in a
 * style array.
 */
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
  calibrateButton: {
    width: 32,
    height: 32,
    borderRadius: 16,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accentSoft,
  },
  workStateText: { fontSize: font.small, color: colors.quiet, textAlign: 'center' },
});
