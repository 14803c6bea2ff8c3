/** The controls of the batch panel, from top to bottom, with the commands that they send. */
import { t, type TextKey } from '../../../shell/i18n';
import type { EditableRegister } from '../../kit/readings/registers';
import { clearCodes } from '../slaveRecord';

/** The colors of a highlighted button. */
export type HighlightStyle = 'on' | 'off' | 'green' | 'red';

export interface BatchButton {
  /** At most one button of a group is highlighted. */
  group: string;
  label: string;
  method: string;
  value: number;
  highlight: HighlightStyle;
}

export interface ButtonRow {
  kind: 'buttons' | 'switch';
  label: string;
  buttons: BatchButton[];
}

export interface SelectRow {
  kind: 'select';
  key: string;
  label: string;
  method: string;
  /** An option without a value sends no command, and is selected at first. */
  options: { label: string; value?: number }[];
}

export interface NumberRow {
  kind: 'number';
  key: string;
  label: string;
  method: string;
  /** The register on the slaves. It determines the scale, the unit and the number of digits. */
  register: EditableRegister;
  /** Formats the sent value like a reading, for example "05.00". By default it is shown as the user entered it. */
  showsAsReading?: true;
  /** Differences from the keypad on a supply's own screen. */
  overrides?: { maxIntegerDigits: number };
}

export type BatchRow = ButtonRow | SelectRow | NumberRow | { kind: 'title'; label: string };

const createTitleRow = (key: TextKey): BatchRow => ({ kind: 'title', label: t(key) });

/** Creates a row with two buttons. The first button sends 1, and the second one sends 0. */
const createButtonPairRow = (
  label: string,
  group: string,
  method: string,
  ...buttons: [label: string, highlight: HighlightStyle][]
): ButtonRow => ({
  kind: 'buttons',
  label,
  buttons: buttons.map(([text, highlight], n) => ({ group, label: text, method, value: 1 - n, highlight })),
});

const createClearButton = (group: string, label: TextKey, value: number): BatchButton => ({
  group,
  label: t(label),
  method: 'listclear',
  value,
  highlight: 'green',
});

const createNumberRow = (
  key: string,
  label: TextKey,
  register: EditableRegister,
  options?: Partial<NumberRow>,
): NumberRow => ({
  kind: 'number',
  key,
  label: t(label),
  method: register,
  register,
  ...options,
});

export const createCommonRows = (): BatchRow[] => [
  createTitleRow('常用操作'),
  createButtonPairRow(t('电源开关'), 'power', 'listsw', ['ON', 'on'], ['OFF', 'off']),
  createNumberRow('setV', '设置电压', 'V-SET', { method: 'listcv', showsAsReading: true }),
  createNumberRow('setI', '设置电流', 'I-SET', { method: 'listcc', showsAsReading: true }),
  {
    kind: 'buttons',
    label: t('清空'),
    buttons: [
      createClearButton('clearAlarm', '报警', clearCodes.alarm),
      createClearButton('clearRunTime', '时间', clearCodes.time),
      createClearButton('clearOutRongLiang', '容量', clearCodes.capacity),
      createClearButton('clearOutNengLiang', '能量', clearCodes.energy),
    ],
  },
  {
    kind: 'select',
    key: 'dataGroup',
    label: t('数据组调出'),
    method: 'listcall',
    options: [{ label: t('不选择') }, ...Array.from({ length: 10 }, (_, value) => ({ label: `M${value}`, value }))],
  },
];

export const createAdvancedRows = (): BatchRow[] => [
  createButtonPairRow(t('提示音'), 'buzzer', 'BUZZER', [t('开启'), 'on'], [t('关闭'), 'off']),
  createButtonPairRow(t('按键锁'), 'keylock', 'LOCK', [t('锁定'), 'red'], [t('解锁'), 'green']),
  { ...createButtonPairRow('MPPT', 'mppt', 'mppt-sw', [t('MPPT开启'), 'on'], [t('MPPT关闭'), 'off']), kind: 'switch' },
  createTitleRow('保护参数'),
  createNumberRow('underv', '欠压保护', 'S-LVP'),
  createNumberRow('overv', '过压保护', 'S-OVP', { showsAsReading: true }),
  createNumberRow('overi', '过流保护', 'S-OCP', { showsAsReading: true }),
  createNumberRow('maxp', '最大功率', 'S-OPP'),
  createNumberRow('maxt', '最大时间', 'S-OHP_H', { overrides: { maxIntegerDigits: 5 } }),
  createNumberRow('maxcap', '最大容量', 'S-OAH'),
  createNumberRow('maxe', '最大能量', 'S-OWH'),
  createNumberRow('overtmp', '过温保护', 'S-OTP'),
  createNumberRow('probetmp', '探头过温', 'S-ETP'),
  {
    kind: 'select',
    key: 'powerOn',
    label: t('上电状态'),
    method: 'S-INI',
    options: [
      { label: t('打开输出'), value: 1 },
      { label: t('关闭输出'), value: 0 },
    ],
  },
];
