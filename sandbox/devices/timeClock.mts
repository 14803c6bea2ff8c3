/** A time clock, which stores display settings and alarms. */
import type { BehaviourFactory, CommandHandler } from './device.mts';
import { areNumbersIn, isNumberIn, onOff, roundedNumberBetween, integerUpTo, type Range } from './parts/ranges.mts';
import { parseCommandValue } from './parts/state.mts';

/** The accepted values for a daily change of the backlight: the hour, the minute and the new brightness. */
const backlightChange: Range[] = [integerUpTo(23), integerUpTo(59), integerUpTo(8)];
/** For each setting, a function that returns whether the clock accepts a value. The names are those in the messages. */
const settingChecks = {
  /** The time zone: the difference from UTC, in hours. */
  UTC: value => isNumberIn(value, roundedNumberBetween(-12, 14, 2)),
  /** The 12-hour or the 24-hour format. */
  Format: value => value === 12 || value === 24,
  SLEEP: value => isNumberIn(value, onOff),
  /** The brightness of the backlight. */
  BL: value => isNumberIn(value, roundedNumberBetween(1, 8)),
  /** Whether the brightness changes twice a day, and both changes. */
  'A-BL': value => areNumbersIn(value, [onOff, ...backlightChange, ...backlightChange]),
  /** The city whose driving restrictions the clock shows, as an index in the app's list. */
  LIMIT: value => isNumberIn(value, integerUpTo(11)),
} satisfies Record<string, (value: unknown) => boolean>;
type SettingName = keyof typeof settingChecks;

/**
 * The accepted values for an alarm: its number, its time in Unix seconds, its weekdays, and whether it is on. In the
 * weekdays, bit 0 is Sunday. An alarm without weekdays rings once.
 */
const alarmRanges: Range[] = [integerUpTo(255), integerUpTo(2 ** 32 - 1), integerUpTo(127), onOff];

export const createTimeClock =
  ({ hasAlarms = true } = {}): BehaviourFactory =>
  device => {
    const state: Record<SettingName, unknown> = {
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
    const settingHandlers: Record<string, CommandHandler> = {};
    for (const name of Object.keys(settingChecks) as SettingName[])
      settingHandlers[name] = ({ param }) => {
        const value = typeof param === 'string' ? parseCommandValue(param) : param;
        if (settingChecks[name](value)) state[name] = value;
        reportStatus();
      };

    return {
      reportStatus,
      handlers: {
        TimeSet: { find: reportStatus, ...settingHandlers },
        Alarm: {
          find: () => reportAlarms('find'),
          /** Replaces the alarm that has the same number as the sent alarm. */
          add({ alarm: newAlarm }) {
            // The app treats every reply as a success. So the clock doesn't reply if the alarm is invalid or its number
            // is unknown.
            if (!areNumbersIn(newAlarm, alarmRanges)) return;
            const [newNumber] = newAlarm;
            const isKnownNumber = alarms.some(([number]) => number === newNumber);
            if (!isKnownNumber) return;
            alarms = alarms.map(alarm => (alarm[0] === newNumber ? newAlarm : alarm));
            reportAlarms('add');
          },
          close: () => device.sendReport('ReturnAlarm', { method: 'close', status: 1 }),
        },
      },
    };
  };
