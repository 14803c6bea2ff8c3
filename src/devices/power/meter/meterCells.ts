/** The meter's row of controls: what each shows of the record, and what a tap on it does. */
import { t, type TextKey } from '../../../shell/i18n';
import { getOCPCode } from '../../kit/readings/registers';
import type { Cell } from '../CellBar';
import type { AcMeter } from './AcMeter';
import type { AcMeterRecord } from './meterRecord';

type Face = Omit<Cell, 'id' | 'label'>;

const chargeFaces: Face[] = [
  { picture: 'battery', tone: 'quiet' },
  { picture: 'batteryDetecting', tone: 'cool' },
  { picture: 'batteryCharging', tone: 'accent' },
  { picture: 'batteryFull', tone: 'good' },
];

const controls: [keyof AcMeterRecord, TextKey, (raw: number, meter: AcMeter) => Face][] = [
  [
    'relay',
    '输出',
    (raw, meter) => ({
      text: raw ? 'ON' : 'OFF',
      tone: raw ? 'good' : 'quiet',
      tap: () => meter.onOFF(raw ? 'close' : 'open'),
    }),
  ],
  [
    'alarm',
    '报警码',
    (raw, meter) =>
      raw
        ? { text: getOCPCode(raw), tone: 'bad', tap: () => meter.clearAlarm() }
        : { picture: 'checked', tone: 'good' },
  ],
  [
    'beep',
    'DIANLIANG蜂鸣器',
    (raw, meter) =>
      raw === 0 || raw === 1
        ? {
            on: raw === 1,
            picture: raw ? 'buzzer' : 'buzzerOff',
            tone: raw ? 'accent' : 'quiet',
            tap: () => meter.commonSingleMessage('beep', 1 - raw),
          }
        : { picture: 'noBuzzer', tone: 'faint' },
  ],
  [
    'charge',
    '电池充电',
    (raw, meter) => ({
      ...chargeFaces[raw],
      on: raw !== 0,
      tap: () => meter.commonSingleMessage('charge', raw ? 0 : 1),
    }),
  ],
  [
    'lock',
    '按键锁',
    (raw, meter) => ({
      on: raw !== 0,
      picture: raw ? 'lock' : 'unlocked',
      tone: raw ? 'accent' : 'quiet',
      tap: () => meter.commonSingleMessage('lock', raw ? 0 : 1),
    }),
  ],
];

/** The relay first. What the meter has not told reads "--" and takes no tap. */
export const meterCells = (meter: AcMeter): Cell[] =>
  controls.map(([id, label, face]) => {
    const raw = meter.state.record[id];
    return { id, label: t(label), ...(raw === undefined ? { text: '--', tone: 'faint' } : face(raw, meter)) };
  });
