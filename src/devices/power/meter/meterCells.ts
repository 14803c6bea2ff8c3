/** The meter's row of controls: what each shows of the record, and what a tap on it does. */
import { t, type TextKey } from '../../../shell/i18n';
import type { Cell } from '../CellBar';
import {
  alarmContent,
  buzzerContent,
  type CellContent,
  contentOrDashes,
  lockContent,
  outputContent,
} from '../statusCells';
import type { AcMeter } from './AcMeter';
import type { AcMeterRecord } from './meterRecord';

const chargeContents: CellContent[] = [
  { icon: 'battery', tone: 'quiet' },
  { icon: 'batteryDetecting', tone: 'cool' },
  { icon: 'batteryCharging', tone: 'accent' },
  { icon: 'batteryFull', tone: 'good' },
];

const controls: [keyof AcMeterRecord, TextKey, (raw: number, meter: AcMeter) => CellContent][] = [
  ['relay', '输出', (raw, meter) => outputContent(raw, () => meter.onOFF(raw ? 'close' : 'open'))],
  ['alarm', '报警码', (raw, meter) => alarmContent(raw, meter, () => meter.commonSingleMessage('alarm', 0))],
  ['beep', 'DIANLIANG蜂鸣器', (raw, meter) => buzzerContent(raw, () => meter.setSwitch('beep', raw ? 0 : 1))],
  [
    'charge',
    '电池充电',
    (raw, meter) => ({
      ...chargeContents[raw],
      isOn: raw !== 0,
      onPress: () => meter.setSwitch('charge', raw ? 0 : 1),
    }),
  ],
  ['lock', '按键锁', (raw, meter) => lockContent(raw, () => meter.setSwitch('lock', raw ? 0 : 1))],
];

/** The relay first. */
export const meterCells = (meter: AcMeter): Cell[] =>
  controls.map(([id, label, getContent]) => ({
    id,
    label: t(label),
    ...contentOrDashes({ ...meter.state.record, ...meter.switches }[id], raw => getContent(raw, meter)),
  }));
