/** The status cells of the AC meter: what each one shows, and what a tap on it does. */
import { t, type TextKey } from '../../../shell/i18n';
import type { Cell } from '../CellBar';
import {
  createAlarmContent,
  createBuzzerContent,
  type CellContent,
  createContentOrDashes,
  createLockContent,
  createOutputContent,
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
  ['relay', '输出', (raw, meter) => createOutputContent(raw, () => meter.onOFF(raw ? 'close' : 'open'))],
  ['alarm', '报警码', (raw, meter) => createAlarmContent(raw, meter, () => meter.commonSingleMessage('alarm', 0))],
  ['beep', 'DIANLIANG蜂鸣器', (raw, meter) => createBuzzerContent(raw, () => meter.setSwitch('beep', raw ? 0 : 1))],
  [
    'charge',
    '电池充电',
    (raw, meter) => ({
      ...chargeContents[raw],
      isOn: raw !== 0,
      onPress: () => meter.setSwitch('charge', raw ? 0 : 1),
    }),
  ],
  ['lock', '按键锁', (raw, meter) => createLockContent(raw, () => meter.setSwitch('lock', raw ? 0 : 1))],
];

/** The relay comes first, because `CellBar` shows the first cell as a wide button. */
export function createMeterCells(meter: AcMeter): Cell[] {
  const values: AcMeterRecord = { ...meter.state.record, ...meter.switches };
  return controls.map(([id, label, getContent]) => ({
    id,
    label: t(label),
    ...createContentOrDashes(values[id], raw => getContent(raw, meter)),
  }));
}
