/** A time clock, which stores display settings and alarms. */
import type { BehaviourFactory, CommandHandler } from './device.mts';
import { areNumbersIn, isNumberIn, onOff, roundedNumberBetween, integerUpTo, type Range } from './parts/ranges.mts';
import { parseCommandValue } from './parts/state.mts';

/** The accepted values for a daily change of the backlight: the hour, the minute and the new brightness. */
const backlightChange: Range[] = [integerUpTo(23), integerUpTo(59), integerUpTo(8)];
const settingChecks = {
  UTC: value => isNumberIn(value, roundedNumberBetween(-12, 14, 2)),
  Format: value => value === 12 || value === 24,
  SLEEP: value => isNumberIn(value, onOff),
  BL: value => isNumberIn(value, roundedNumberBetween(1, 8)),
  'A-BL': value => areNumbersIn(value, [onOff, ...backlightChange, ...backlightChange]),
  LIMIT: value => isNumberIn(value, integerUpTo(11)),
} satisfies Record<string, (value: unknown) => boolean>;

/**
 * The accepted values for an alarm: its number, its time in Unix seconds, its weekdays, and whether it is on. In the
 * weekdays, bit 0 is Sunday. An alarm without weekdays rings once.
 */
const alarmRanges: Range[] = [integerUpTo(255), integerUpTo(2 ** 32 - 1), integerUpTo(127), onOff];

export const createTimeClock =
  ({ hasAlarms = true } = {}): BehaviourFactory =>
  device => {
    const state: Record<keyof typeof settingChecks, unknown> = {
      UTC: 8,
      Format: 24,
      SLEEP: 0,
      BL: 5,
      'A-BL': [1, 7, 0, 8, 22, 0, 1],
      LIMIT: 0,
    };
    const getTimeYesterday = (hour: number, minute: number) => {
      const day = new Date(device.environment.now());
      return new Date(day.getFullYear(), day.getMonth(), day.getDate() - 1, hour, minute).getTime() / 1000;
    };
    let alarms = hasAlarms
      ? [
          [1, getTimeYesterday(6, 45), 0b0111110, 1],
          [2, getTimeYesterday(14, 30), 0, 1],
          [3, getTimeYesterday(9, 0), 0b1000001, 0],
        ]
      : [];

    const reportStatus = () => device.sendReport('TimeReturn', state);
    const reportAlarms = (method: string) => device.sendReport('ReturnAlarm', { method, alarm: alarms });
    const createSettingHandler =
      (name: keyof typeof settingChecks): CommandHandler =>
      ({ param }) => {
        const value = typeof param === 'string' ? parseCommandValue(param) : param;
        if (settingChecks[name](value)) state[name] = value;
        reportStatus();
      };

    return {
      reportStatus,
      handlers: {
        TimeSet: {
          find: reportStatus,
          ...Object.fromEntries(
            Object.keys(settingChecks).map(name => [name, createSettingHandler(name as keyof typeof settingChecks)]),
          ),
        },
        Alarm: {
          find: () => reportAlarms('find'),
          // The app treats every reply as a success. So the clock doesn't reply if the alarm is invalid or its number
          // is unknown.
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
