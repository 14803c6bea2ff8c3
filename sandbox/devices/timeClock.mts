/** The desk clock: its display settings, and the alarm slots that it keeps itself. */
import type { BehaviourFactory, CommandHandler } from './device.mts';
import { areNumbersIn, isNumberIn, onOff, roundedBetween, upTo, type Range } from './parts/ranges.mts';
import { toStateValue } from './parts/state.mts';

/** Hour, minute and level. */
const backlightTime: Range[] = [upTo(23), upTo(59), upTo(8)];
const valueChecks = {
  UTC: value => isNumberIn(value, roundedBetween(-12, 14, 2)),
  Format: value => value === 12 || value === 24,
  SLEEP: value => isNumberIn(value, onOff),
  BL: value => isNumberIn(value, roundedBetween(1, 8)),
  'A-BL': value => areNumbersIn(value, [onOff, ...backlightTime, ...backlightTime]),
  LIMIT: value => isNumberIn(value, upTo(11)),
} satisfies Record<string, (value: unknown) => boolean>;

/** Slot, Unix seconds, weekdays from bit 0 (Sunday) on or 0 for once, switched on. */
const alarmRanges: Range[] = [upTo(255), upTo(2 ** 32 - 1), upTo(127), onOff];

export const createTimeClock =
  ({ hasAlarms = true } = {}): BehaviourFactory =>
  device => {
    const state: Record<keyof typeof valueChecks, unknown> = {
      UTC: 8,
      Format: 24,
      SLEEP: 0,
      BL: 5,
      'A-BL': [1, 7, 0, 8, 22, 0, 1],
      LIMIT: 0,
    };
    const timeYesterday = (hour: number, minute: number) => {
      const day = new Date(device.environment.now());
      return new Date(day.getFullYear(), day.getMonth(), day.getDate() - 1, hour, minute).getTime() / 1000;
    };
    let alarms = hasAlarms
      ? [
          [1, timeYesterday(6, 45), 0b0111110, 1],
          [2, timeYesterday(14, 30), 0, 1],
          [3, timeYesterday(9, 0), 0b1000001, 0],
        ]
      : [];

    const reportStatus = () => device.sendReport('TimeReturn', state);
    const reportAlarms = (method: string) => device.sendReport('ReturnAlarm', { method, alarm: alarms });
    const createSettingHandler =
      (name: keyof typeof valueChecks): CommandHandler =>
      ({ param }) => {
        const value = typeof param === 'string' ? toStateValue(param) : param;
        if (valueChecks[name](value)) state[name] = value;
        reportStatus();
      };

    return {
      reportStatus,
      handlers: {
        TimeSet: {
          find: reportStatus,
          ...Object.fromEntries(
            Object.keys(valueChecks).map(name => [name, createSettingHandler(name as keyof typeof valueChecks)]),
          ),
        },
        Alarm: {
          find: () => reportAlarms('find'),
          // The app takes any answer for success, so a record that fits no slot gets none.
          add({ alarm }) {
            if (!areNumbersIn(alarm, alarmRanges) || !alarms.some(([slot]) => slot === alarm[0])) return;
            alarms = alarms.map(alarmRow => (alarmRow[0] === alarm[0] ? alarm : alarmRow));
            reportAlarms('add');
          },
          close: () => device.sendReport('ReturnAlarm', { method: 'close', status: 1 }),
        },
      },
    };
  };
