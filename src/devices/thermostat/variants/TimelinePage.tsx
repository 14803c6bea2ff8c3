/**
 * A page with a timeline at the bottom, which shows when a thermostat was on, off or in alarm. There may be hundreds of
 * periods, so the list only renders those near the visible area.
 */
import { memo, type ReactNode } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';

import { keepChinese } from '../../../shell/i18n';
import { CardHeader } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font, gutter, radius, cardPadding } from '../../../widgets/theme';
import { minutesToHoursMinutes } from './durations';
import type { Period } from './RunLogThermostat';

const periodStyles = {
  on: { color: colors.good, name: keepChinese('开') },
  off: { color: colors.quiet, name: keepChinese('关') },
  alarm: { color: colors.bad, name: keepChinese('报警') },
};

/** On and off periods are to the left of the axis, alarms to the right. */
const PeriodRow = memo(function OnePeriod({ state, time, minutes }: Period) {
  const { color: backgroundColor, name } = periodStyles[state];
  const duration = minutesToHoursMinutes(minutes);
  const isAlarm = state === 'alarm';
  const textStyle = [styles.words, !isAlarm && styles.toAxis];
  return (
    <View
      accessible
      aria-label={`${name} ${duration} ${time}`}
      style={[styles.row, isAlarm && styles.mirrored]}
      testID="period"
    >
      <View style={[styles.half, styles.hanging, isAlarm && styles.mirrored]}>
        <View style={[styles.label, { backgroundColor }]}>
          <Text style={[textStyle, styles.length]}>{duration}</Text>
          <Text numberOfLines={1} style={textStyle}>
            {time}
          </Text>
        </View>
        <View style={[styles.connector, isAlarm && styles.alarmConnector]} />
        {isAlarm ? <View style={styles.stripe} /> : null}
      </View>
      <View style={[styles.axis, state === 'on' && { backgroundColor }]} />
      <View style={styles.half} />
    </View>
  );
});

const renderPeriod = ({ item }: { item: Period }) => <PeriodRow {...item} />;

export const TimelinePage = ({ periods, children }: { periods: readonly Period[]; children: ReactNode }) => (
  <FlatList
    data={periods}
    renderItem={renderPeriod}
    initialNumToRender={8}
    windowSize={3}
    // With clipping, an input on Android loses the focus when the user scrolls it out of view.
    removeClippedSubviews={false}
    keyboardShouldPersistTaps="handled"
    style={styles.page}
    contentContainerStyle={styles.content}
    ListHeaderComponent={
      <View style={styles.above}>
        {children}
        <View style={styles.top}>
          <CardHeader title={keepChinese('运行记录')} />
        </View>
      </View>
    }
    ListFooterComponent={<View style={styles.foot} />}
    testID="timeline"
  />
);

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.page },
  content: { padding: gutter, paddingBottom: 80 },
  above: { gap: gutter },
  top: {
    paddingHorizontal: cardPadding,
    borderTopLeftRadius: radius.card,
    borderTopRightRadius: radius.card,
    backgroundColor: colors.card,
  },
  foot: {
    height: radius.card,
    borderBottomLeftRadius: radius.card,
    borderBottomRightRadius: radius.card,
    backgroundColor: colors.card,
  },
  row: { height: 50, flexDirection: 'row', paddingHorizontal: 4, backgroundColor: colors.card },
  mirrored: { flexDirection: 'row-reverse' },
  half: { flex: 1 },
  hanging: { flexDirection: 'row', alignItems: 'center', justifyContent: 'flex-end' },
  label: { flexShrink: 1, paddingHorizontal: 5, paddingVertical: 4, borderRadius: 8 },
  words: { color: colors.card, fontSize: font.tiny, lineHeight: 15 },
  length: { fontSize: font.small, lineHeight: 18, fontWeight: '600' },
  toAxis: { textAlign: 'right' },
  connector: { width: 6, height: 1, backgroundColor: colors.faint },
  alarmConnector: { height: 2, backgroundColor: colors.bad },
  stripe: { width: 2, height: '100%', backgroundColor: colors.bad },
  axis: { width: 3, backgroundColor: colors.faint },
});
