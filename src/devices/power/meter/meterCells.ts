/** The meter's row of controls: what each shows of the record, and what a tap on it does. */
import { t, type TextKey } from '../../../shell/i18n';
import type { Cell } from '../CellBar';
import { alarmFace, buzzerFace, type Face, faceOf, lockFace, outputFace } from '../statusCells';
import type { AcMeter } from './AcMeter';
import type { AcMeterRecord } from './meterRecord';

const chargeFaces: Face[] = [
  { picture: 'battery', tone: 'quiet' },
  { picture: 'batteryDetecting', tone: 'cool' },
  { picture: 'batteryCharging', tone: 'accent' },
  { picture: 'batteryFull', tone: 'good' },
];

const controls: [keyof AcMeterRecord, TextKey, (raw: number, meter: AcMeter) => Face][] = [
  ['relay', '输出', (raw, meter) => outputFace(raw, () => meter.onOFF(raw ? 'close' : 'open'))],
  ['alarm', '报警码', (raw, meter) => alarmFace(raw, meter, () => meter.commonSingleMessage('alarm', 0))],
  ['beep', 'DIANLIANG蜂鸣器', (raw, meter) => buzzerFace(raw, () => meter.switchTo('beep', raw ? 0 : 1))],
  [
    'charge',
    '电池充电',
    (raw, meter) => ({
      ...chargeFaces[raw],
      on: raw !== 0,
      tap: () => meter.switchTo('charge', raw ? 0 : 1),
    }),
  ],
  ['lock', '按键锁', (raw, meter) => lockFace(raw, () => meter.switchTo('lock', raw ? 0 : 1))],
];

/** The relay first. */
export const meterCells = (meter: AcMeter): Cell[] =>
  controls.map(([id, label, face]) => ({
    id,
    label: t(label),
    ...faceOf({ ...meter.state.record, ...meter.switches }[id], raw => face(raw, meter)),
  }));
