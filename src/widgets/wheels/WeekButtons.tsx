/** Seven round buttons to select any days of the week. */
import { StyleSheet, View } from 'react-native';

import { t } from '../../shell/i18n';
import { Text } from '../Text';
import { colors, font } from '../theme';
import { Touch } from '../Touch';
import { isXingQiJi, weekdayName, weekdays } from './week';

export interface WeekButtonsProps {
  /** The selected days. 0 is Sunday. */
  days: readonly number[];
  onToggle: (day: number) => void;
  getDayName?: (day: number) => string;
}

export const WeekButtons = ({ days, onToggle, getDayName = isXingQiJi }: WeekButtonsProps) => (
  <View role="group" aria-label={t('SC100010')} style={styles.week}>
    {weekdays.map(day => {
      const on = days.includes(day);
      return (
        <Touch
          key={day}
          role="checkbox"
          label={weekdayName(day)}
          on={on}
          onPress={() => onToggle(day)}
          hitSlop={4}
          style={[styles.day, on && styles.selected]}
          testID={`weekday-${day}`}
        >
          <Text style={[styles.name, getDayName(day).length === 1 && styles.large, on && styles.selectedName]}>
            {getDayName(day)}
          </Text>
        </Touch>
      );
    })}
  </View>
);

const styles = StyleSheet.create({
  week: { flexDirection: 'row', justifyContent: 'space-between', gap: 3 },
  day: {
    flex: 1,
    maxWidth: 42,
    aspectRatio: 1,
    borderRadius: 21,
    borderWidth: 1,
    borderColor: colors.border,
    alignItems: 'center',
    justifyContent: 'center',
  },
  selected: { backgroundColor: colors.accentBackground, borderColor: colors.accentBackground },
  name: { fontSize: font.tiny, fontWeight: '600', color: colors.quiet },
  large: { fontSize: font.text },
  selectedName: { color: colors.card },
});
