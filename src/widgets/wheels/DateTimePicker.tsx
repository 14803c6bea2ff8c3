/** Asks for a date or a time of day, on wheels. Its owner closes it, after a choice too. */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { clamp } from '../../shell/clamp';
import { withDay, withTime } from '../../shell/dates';
import { t } from '../../shell/i18n';
import { CustomModal } from '../overlay/dialogs';
import { Text } from '../Text';
import { WheelColumn } from './WheelColumn';
import { font } from '../theme';

export interface DateTimePickerProps {
  show: boolean;
  /** Changing it while the dialog shows is a new opening. */
  mode: 'date' | 'time';
  /** Read once at each opening. What the wheels don't show stays as it is here. */
  value: Date;
  locale?: string;
  /** Of the two buttons, where they don't follow the app's language. */
  words?: { cancel: string; confirm: string };
  onChange: (date: Date) => void;
  /** The cancel button, or the back key. */
  closeEvent: () => void;
}

const years = { first: 1990, last: 2050 };
const getMaxDay = (year: number, month: number): number => new Date(year, month, 0).getDate();

export const DateTimePicker = ({ show, ...picker }: DateTimePickerProps) =>
  show ? <Opened key={picker.mode} {...picker} /> : null;

/** A wheel that rests on one of its blank ends has no number. */
type Selection = Record<'year' | 'month' | 'day' | 'hour' | 'minute', number | undefined>;

const daysOf = ({ year, month }: Selection): number => (year && month ? getMaxDay(year, month) : 0);

function resultOf(mode: 'date' | 'time', origin: Date, { year, month, day, hour, minute }: Selection) {
  if (mode === 'date') return year && month && day ? withDay(origin, new Date(year, month - 1, day, 12)) : undefined;
  return hour === undefined || minute === undefined ? undefined : withTime(origin, new Date(2000, 0, 1, hour, minute));
}

function Opened({ mode, value, locale, words, onChange, closeEvent }: Omit<DateTimePickerProps, 'show'>) {
  const [origin] = useState(value);
  const [selection, setSelection] = useState<Selection>({
    year: clamp(origin.getFullYear(), years.first, years.last),
    month: origin.getMonth() + 1,
    day: origin.getDate(),
    hour: origin.getHours(),
    minute: origin.getMinutes(),
  });
  const select = (wheel: keyof Selection, number?: number) =>
    setSelection(before => {
      const now = { ...before, [wheel]: number };
      const days = daysOf(now);
      // Without a month the day wheel is empty, and keeps its day for the next one.
      return { ...now, day: days ? now.day && Math.min(now.day, days) : before.day };
    });
  const column = (wheel: keyof Selection, label: string, range: { first?: number; last: number }) => (
    <WheelColumn
      {...range}
      label={label}
      value={selection[wheel]}
      onChange={number => select(wheel, number)}
      onBlank={() => select(wheel)}
      rowHeight={44}
      style={mode === 'time' && styles.narrow}
      testID={`wheel-${wheel}`}
    />
  );
  const dateTitle = locale?.includes('en') ? 'Select Date' : t('选择日期');

  return (
    <CustomModal
      visible
      title={mode === 'date' ? dateTitle : t('设置时间')}
      button1={words?.cancel ?? t('取消')}
      button2={words?.confirm ?? t('确定')}
      onCancel={closeEvent}
      onBack={closeEvent}
      onConfirm={() => {
        const result = resultOf(mode, origin, selection);
        if (result) onChange(result);
      }}
    >
      {mode === 'date' ? (
        <View key="date" style={styles.wheels}>
          {column('year', t('年份'), years)}
          {column('month', t('月份'), { first: 1, last: 12 })}
          {column('day', t('日子'), { first: 1, last: daysOf(selection) })}
        </View>
      ) : (
        <View key="time" style={styles.wheels}>
          {column('hour', t('SC100064'), { last: 23 })}
          <Text style={styles.colon}>:</Text>
          {column('minute', t('SC100065'), { last: 59 })}
        </View>
      )}
    </CustomModal>
  );
}

const styles = StyleSheet.create({
  wheels: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 8 },
  narrow: { maxWidth: 80 },
  colon: { fontSize: font.large, fontWeight: '600' },
});
