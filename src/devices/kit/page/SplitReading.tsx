/** A reading with its whole part large, and beside it the unit above the fraction. */
import { StyleSheet, View } from 'react-native';

import { Text } from '../../../widgets/Text';
import { colors } from '../../../widgets/theme';
import { splitNumber } from '../readings/readings';

interface SplitReadingProps {
  value: string | undefined;
  unit: string;
  /** The two sizes of its type. */
  large: number;
  small: number;
  testID?: string;
}

export function SplitReading({ value, unit, large, small, testID = 'reading' }: SplitReadingProps) {
  const { integer, fraction } = splitNumber(value);
  const beside = { fontSize: small, lineHeight: large * 0.5 };
  return (
    <View
      accessible
      role="img"
      aria-label={value === undefined ? '--' : value + unit}
      style={styles.row}
      testID={testID}
    >
      <Text style={[styles.digits, { fontSize: large, lineHeight: large * 1.2 }]}>
        {value === undefined ? '--' : `${integer}.`}
      </Text>
      {value === undefined ? null : (
        <View>
          <Text style={[styles.unit, beside]}>{unit || ' '}</Text>
          <Text style={[styles.digits, beside]}>{fraction}</Text>
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center' },
  digits: { fontWeight: '600', fontVariant: ['tabular-nums'] },
  unit: { color: colors.quiet },
});
