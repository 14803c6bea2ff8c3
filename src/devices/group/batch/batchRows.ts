/** The controls of the batch panel, top to bottom, each with the command that it sends. */
import { t, type TextKey } from '../../../shell/i18n';
import type { EditableRegister } from '../../kit/readings/registers';

/** How a button looks while it is lit. */
export type HighlightStyle = 'on' | 'off' | 'green' | 'red';

export interface BatchButton {
  /** Of the buttons of one group at most one is lit. */
  group: string;
  label: string;
  method: string;
  value: number;
  highlight: HighlightStyle;
}

export interface ButtonRow {
  is: 'buttons' | 'switch';
  label: string;
  buttons: BatchButton[];
}

export interface SelectRow {
  is: 'select';
  key: string;
  label: string;
  method: string;
  /** The first is shown until one is chosen. One without a value sends nothing. */
  options: { label: string; value?: number }[];
}

export interface NumberRow {
  is: 'number';
  key: string;
  label: string;
  method: string;
  /** Gives the scale, the unit and the keypad's limits. */
  register: EditableRegister;
  /** The box shows what was sent in the form of a reading; otherwise as it was typed. */
  showsAsReading?: true;
  /** Where the panel differs from a single supply. */
  overrides?: { unit: string; maxIntegerDigits: number };
}

export type BatchRow = ButtonRow | SelectRow | NumberRow | { is: 'title'; label: string };

const titleRow = (key: TextKey): BatchRow => ({ is: 'title', label: t(key) });

/** The first button sends 1, the second 0. */
const buttonPairRow = (
  label: string,
  group: string,
  method: string,
  ...buttons: [label: string, kind: HighlightStyle][]
): ButtonRow => ({
  is: 'buttons',
  label,
  buttons: buttons.map(([text, highlight], n) => ({ group, label: text, method, value: 1 - n, highlight })),
});

const clearButton = (group: string, label: TextKey, value: number): BatchButton => ({
  group,
  label: t(label),
  method: 'listclear',
  value,
  highlight: 'green',
});

const numberRow = (
  key: string,
  label: TextKey,
  register: EditableRegister,
  options?: Partial<NumberRow>,
): NumberRow => ({
  is: 'number',
  key,
  label: t(label),
  method: register,
  register,
  ...options,
});

export const commonRows = (): BatchRow[] => [
  titleRow('常用操作'),
  buttonPairRow(t('电源开关'), 'power', 'listsw', ['ON', 'on'], ['OFF', 'off']),
  numberRow('setV', '设置电压', 'V-SET', { method: 'listcv', showsAsReading: true }),
  numberRow('setI', '设置电流', 'I-SET', { method: 'listcc', showsAsReading: true }),
  {
    is: 'buttons',
    label: t('清空'),
    buttons: [
      clearButton('clearAlarm', '报警', 1),
      clearButton('clearRunTime', '时间', 2),
      clearButton('clearOutRongLiang', '容量', 3),
      clearButton('clearOutNengLiang', '能量', 4),
    ],
  },
  {
    is: 'select',
    key: 'dataGroup',
    label: t('数据组调出'),
    method: 'listcall',
    options: [{ label: t('不选择') }, ...Array.from({ length: 10 }, (_, value) => ({ label: `M${value}`, value }))],
  },
];

export const advancedRows = (): BatchRow[] => [
  buttonPairRow(t('提示音'), 'buzzer', 'BUZZER', [t('开启'), 'on'], [t('关闭'), 'off']),
  buttonPairRow(t('按键锁'), 'keylock', 'LOCK', [t('锁定'), 'red'], [t('解锁'), 'green']),
  { ...buttonPairRow('MPPT', 'mppt', 'mppt-sw', [t('MPPT开启'), 'on'], [t('MPPT关闭'), 'off']), is: 'switch' },
  titleRow('保护参数'),
  numberRow('underv', '欠压保护', 'S-LVP'),
  numberRow('overv', '过压保护', 'S-OVP', { showsAsReading: true }),
  numberRow('overi', '过流保护', 'S-OCP', { showsAsReading: true }),
  numberRow('maxp', '最大功率', 'S-OPP'),
  // Typed in "m", although a single supply takes this method for hours.
  numberRow('maxt', '最大时间', 'S-OHP_H', { overrides: { unit: 'm', maxIntegerDigits: 5 } }),
  numberRow('maxcap', '最大容量', 'S-OAH'),
  numberRow('maxe', '最大能量', 'S-OWH'),
  numberRow('overtmp', '过温保护', 'S-OTP'),
  numberRow('probetmp', '探头过温', 'S-ETP'),
  {
    is: 'select',
    key: 'powerOn',
    label: t('上电状态'),
    method: 'S-INI',
    options: [
      { label: t('打开输出'), value: 1 },
      { label: t('关闭输出'), value: 0 },
    ],
  },
];
