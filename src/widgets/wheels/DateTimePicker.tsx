/** A dialog to select a date or a time of day with wheels. */
import { type Ref, use, useImperativeHandle, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { clamp } from '../../shell/clamp';
import { moveToDay, moveToTime } from '../../shell/dates';
import { t } from '../../shell/i18n';
import { CustomModal } from '../overlay/dialogs';
import { ScreenKeyContext } from '../overlay/Overlay';
import { toast } from '../overlay/overlays';
import { Text } from '../Text';
import { WheelColumn } from './WheelColumn';
import { font } from '../theme';

export interface DateTimePickerHandle {
  openPicker(): void;
  closePicker(): void;
}

export interface DateTimePickerProps {
  /**
   * Whether the dialog is visible. The parent must also hide it after a choice. Without this prop, `openPicker` shows
   * the dialog, and it closes itself.
   */
  show?: boolean;
  /** If it changes while the dialog is visible, the wheels start again from `value`. */
  mode: 'date' | 'time';
  /**
   * The initial date and time, read whenever the dialog opens. The parts that have no wheel stay unchanged. Without it,
   * the wheels start at the current time, and the user can confirm only after moving one of them.
   */
  value?: Date;
  /** Adds a wheel for the seconds to those for hour and minute. */
  showSecond?: boolean;
  /** If this contains "en", the title is in English. Otherwise, it is in the language of the app. */
  locale?: string;
  /** The texts of the two buttons. Without them, the texts are in the language of the app. */
  buttonTexts?: { cancel: string; confirm: string };
  onChange: (date: Date) => void;
  /** Runs for the cancel button and the back key. */
  closeEvent: () => void;
  ref?: Ref<DateTimePickerHandle>;
}

const yearRange = { first: 1990, last: 2050 };
const getMaxDay = (year: number, month: number): number => new Date(year, month, 0).getDate();

export function DateTimePicker({ show, ref, ...pickerProps }: DateTimePickerProps) {
  const [visible, setVisible] = useState(false);
  const closePicker = () => setVisible(false);
  useImperativeHandle(ref, () => ({ openPicker: () => setVisible(true), closePicker }), []);
  if (!(show ?? visible)) return null;
  return (
    <PickerDialog
      key={pickerProps.mode}
      {...pickerProps}
      onChange={date => {
        pickerProps.onChange(date);
        closePicker();
      }}
      closeEvent={() => {
        pickerProps.closeEvent();
        closePicker();
      }}
    />
  );
}

/** The selected numbers. */
type Selection = Record<'year' | 'month' | 'day' | 'hour' | 'minute' | 'second', number>;

/** Returns `initialDate` with the selected date or the selected time. */
function buildDate(mode: 'date' | 'time', initialDate: Date, { year, month, day, hour, minute, second }: Selection) {
  if (mode === 'date') return moveToDay(initialDate, new Date(year, month - 1, day, 12));
  const dateToMinute = moveToTime(initialDate, new Date(2000, 0, 1, hour, minute));
  // Not `setSeconds`: when summer time ends, it would move a time in the repeated hour back by one hour.
  return new Date(dateToMinute.getTime() + (second - dateToMinute.getSeconds()) * 1000);
}

function PickerDialog(props: Omit<DateTimePickerProps, 'show' | 'ref'>) {
  const { mode, value, showSecond, locale, buttonTexts, onChange, closeEvent } = props;
  const [initialDate] = useState(() => value ?? new Date());
  /** Whether the user may confirm: there was a `value`, or a wheel has been moved. */
  const [isUserSelect, setUserSelect] = useState(value !== undefined);
  const screenKey = use(ScreenKeyContext);
  const [selection, setSelection] = useState<Selection>({
    year: clamp(initialDate.getFullYear(), yearRange.first, yearRange.last),
    month: initialDate.getMonth() + 1,
    day: initialDate.getDate(),
    hour: initialDate.getHours(),
    minute: initialDate.getMinutes(),
    second: initialDate.getSeconds(),
  });
  const selectNumber = (wheel: keyof Selection, number: number) => {
    setUserSelect(true);
    setSelection(previous => {
      const next = { ...previous, [wheel]: number };
      // The selected month may have fewer days than the previous one.
      return { ...next, day: Math.min(next.day, getMaxDay(next.year, next.month)) };
    });
  };
  const renderWheel = (wheel: keyof Selection, label: string, range: { first?: number; last: number }) => (
    <WheelColumn
      {...range}
      label={label}
      value={selection[wheel]}
      onChange={number => selectNumber(wheel, number)}
      rowHeight={44}
      style={mode === 'time' && styles.timeWheel}
      testID={`wheel-${wheel}`}
    />
  );
  const confirm = () => {
    if (isUserSelect) onChange(buildDate(mode, initialDate, selection));
    else toast(t(mode === 'date' ? '请选择日期' : '请选择时间'), 1000, 'middle', screenKey);
  };
  const titles = locale?.includes('en')
    ? { date: 'Select Date', time: 'Set Time' }
    : { date: t('选择日期'), time: t('设置时间') };

  return (
    <CustomModal
      visible
      title={titles[mode]}
      button1={buttonTexts?.cancel ?? t('取消')}
      button2={buttonTexts?.confirm ?? t('确定')}
      onCancel={closeEvent}
      onBackKey={closeEvent}
      onConfirm={confirm}
    >
      {mode === 'date' ? (
        <View key="date" style={styles.wheels}>
          {renderWheel('year', t('年份'), yearRange)}
          {renderWheel('month', t('月份'), { first: 1, last: 12 })}
          {renderWheel('day', t('日子'), { first: 1, last: getMaxDay(selection.year, selection.month) })}
        </View>
      ) : (
        <View key="time" style={styles.wheels}>
          {renderWheel('hour', t('SC100064'), { last: 23 })}
          <Text style={styles.colon}>:</Text>
          {renderWheel('minute', t('SC100065'), { last: 59 })}
          {showSecond ? (
            <>
              <Text style={styles.colon}>:</Text>
              {renderWheel('second', t('SC1000176'), { last: 59 })}
            </>
          ) : null}
        </View>
      )}
    </CustomModal>
  );
}

const styles = StyleSheet.create({
  wheels: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 8 },
  timeWheel: { maxWidth: 80 },
  colon: { fontSize: font.large, fontWeight: '600' },
});
