/** A reading with a large integer part. The unit and the decimals are smaller and stacked beside it. */
import { StyleSheet, View } from 'react-native';

import { Text } from '../../../widgets/Text';
import { colors } from '../../../widgets/theme';
import { splitNumber } from '../readings/readings';

interface SplitReadingProps {
  value: string | undefined;
  unit: string;
  /** For the integer part. */
  largeFontSize: number;
  /** For the unit and the decimals. */
  smallFontSize: number;
  testID?: string;
}

export function SplitReading({ value, unit, largeFontSize, smallFontSize, testID = 'reading' }: SplitReadingProps) {
  const { integer, fraction } = splitNumber(value);
  const isKnown = value !== undefined;
  const smallStyle = { fontSize: smallFontSize, lineHeight: largeFontSize * 0.5 };
  return (
    <View accessible role="img" aria-label={isKnown ? value + unit : '--'} style={styles.row} testID={testID}>
      <Text style={[styles.digits, { fontSize: largeFontSize, lineHeight: largeFontSize * 1.2 }]}>
        {isKnown ? `${integer}.` : '--'}
      </Text>
      {isKnown ? (
        <View>
          <Text style={[styles.unit, smallStyle]}>{unit || ' '}</Text>
          <Text style={[styles.digits, smallStyle]}>{fraction}</Text>
        </View>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center' },
  digits: { fontWeight: '600', fontVariant: ['tabular-nums'] },
  unit: { color: colors.quiet },
});
