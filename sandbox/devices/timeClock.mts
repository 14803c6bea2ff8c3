/** The desk clock: its display settings, and the alarm slots that it keeps itself. */
import type { Family, Reaction } from './device.mts';
import { allFit, fits, onOff, stepped, upTo, type Range } from './parts/ranges.mts';
import { plain } from './parts/state.mts';

/** Hour, minute and level. */
const backlightTime: Range[] = [upTo(23), upTo(59), upTo(8)];
const takes = {
  UTC: value => fits(value, stepped(-12, 14, 2)),
  Format: value => value === 12 || value === 24,
  SLEEP: value => fits(value, onOff),
  BL: value => fits(value, stepped(1, 8)),
  'A-BL': value => allFit(value, [onOff, ...backlightTime, ...backlightTime]),
  LIMIT: value => fits(value, upTo(11)),
} satisfies Record<string, (value: unknown) => boolean>;

/** Slot, Unix seconds, weekdays from bit 0 (Sunday) on or 0 for once, switched on. */
const alarmRanges: Range[] = [upTo(255), upTo(2 ** 32 - 1), upTo(127), onOff];

export const timeClock =
  ({ hasAlarms = true } = {}): Family =>
  device => {
    const state: Record<keyof typeof takes, unknown> = {
      UTC: 8,
      Format: 24,
      SLEEP: 0,
      BL: 5,
      'A-BL': [1, 7, 0, 8, 22, 0, 1],
      LIMIT: 0,
    };
    const yesterday = (hour: number, minute: number) => {
      const day = new Date(device.world.now());
      return new Date(day.getFullYear(), day.getMonth(), day.getDate() - 1, hour, minute).getTime() / 1000;
    };
    let alarms = hasAlarms
      ? [
          [1, yesterday(6, 45), 0b0111110, 1],
          [2, yesterday(14, 30), 0, 1],
          [3, yesterday(9, 0), 0b1000001, 0],
        ]
      : [];

    const status = () => device.say('TimeReturn', state);
    const tellAlarms = (method: string) => device.say('ReturnAlarm', { method, alarm: alarms });
    const set =
      (name: keyof typeof takes): Reaction =>
      ({ param }) => {
        const value = typeof param === 'string' ? plain(param) : param;
        if (takes[name](value)) state[name] = value;
        status();
      };

    return {
      status,
      hears: {
        TimeSet: {
          find: status,
          ...Object.fromEntries(Object.keys(takes).map(name => [name, set(name as keyof typeof takes)])),
        },
        Alarm: {
          find: () => tellAlarms('find'),
          // The app takes any answer for success, so a record that fits no slot gets none.
          add({ alarm }) {
            if (!allFit(alarm, alarmRanges) || !alarms.some(([slot]) => slot === alarm[0])) return;
            alarms = alarms.map(old => (old[0] === alarm[0] ? alarm : old));
            tellAlarms('add');
          },
          close: () => device.say('ReturnAlarm', { method: 'close', status: 1 }),
        },
      },
    };
  };
