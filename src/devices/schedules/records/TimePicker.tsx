/** Three wheels for the days, hours and minutes of a delay. */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { WheelColumn } from '../../../widgets/wheels/WheelColumn';
import { type Duration, maxDuration } from './delay';

interface TimePickerProps {
  duration: Duration;
  onChange: (wheel: keyof Duration, number: number) => void;
}

const wheelTitles = { day: 'SC100063', hour: 'SC100064', minute: 'SC100065' } as const;

export const TimePicker = ({ duration, onChange }: TimePickerProps) => (
  <View style={styles.wheels}>
    {(['day', 'hour', 'minute'] as const).map(wheel => (
      <DurationWheel key={wheel} wheel={wheel} value={duration[wheel]} onChange={onChange} />
    ))}
  </View>
);

/** Memoized, because a wheel calls `onChange` up to 60 times per second, and each call renders the picker again. */
const DurationWheel = memo(
  ({ wheel, value, onChange }: { wheel: keyof Duration; value: number } & Pick<TimePickerProps, 'onChange'>) => (
    <View style={styles.column}>
      <Text style={styles.title}>{t(wheelTitles[wheel])}</Text>
      <View style={styles.wheels}>
        <WheelColumn
          label={t(wheelTitles[wheel])}
          last={maxDuration[wheel]}
          value={value}
          onChange={number => onChange(wheel, number)}
          testID={`wheel-${wheel}`}
        />
      </View>
    </View>
  ),
);

const styles = StyleSheet.create({
  wheels: { flexDirection: 'row', gap: 8 },
  column: { flex: 1, gap: 4 },
  title: { fontSize: font.small, textAlign: 'center', color: colors.quiet },
});
