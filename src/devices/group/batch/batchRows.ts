/** The controls of the batch panel, top to bottom, each with the command that it sends. */
import { t, type TextKey } from '../../../shell/i18n';
import type { TypedName } from '../../kit/readings/registers';

/** How a button looks while it is lit. */
export type Kind = 'on' | 'off' | 'green' | 'red';

export interface BatchButton {
  /** Of the buttons of one group at most one is lit. */
  group: string;
  label: string;
  method: string;
  value: number;
  kind: Kind;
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
  register: TypedName;
  /** The box shows what was sent in the form of a reading; otherwise as it was typed. */
  asReading?: true;
  /** Where the panel differs from a single supply. */
  own?: { unit: string; maxIntegerDigits: number };
}

export type BatchRow = ButtonRow | SelectRow | NumberRow | { is: 'title'; label: string };

const title = (key: TextKey): BatchRow => ({ is: 'title', label: t(key) });

/** The first button sends 1, the second 0. */
const pair = (label: string, group: string, method: string, ...sides: [label: string, kind: Kind][]): ButtonRow => ({
  is: 'buttons',
  label,
  buttons: sides.map(([text, kind], n) => ({ group, label: text, method, value: 1 - n, kind })),
});

const clear = (group: string, label: TextKey, value: number): BatchButton => ({
  group,
  label: t(label),
  method: 'listclear',
  value,
  kind: 'green',
});

const number = (key: string, label: TextKey, register: TypedName, more?: Partial<NumberRow>): NumberRow => ({
  is: 'number',
  key,
  label: t(label),
  method: register,
  register,
  ...more,
});

export const commonRows = (): BatchRow[] => [
  title('常用操作'),
  pair(t('电源开关'), 'power', 'listsw', ['ON', 'on'], ['OFF', 'off']),
  number('setV', '设置电压', 'V-SET', { method: 'listcv', asReading: true }),
  number('setI', '设置电流', 'I-SET', { method: 'listcc', asReading: true }),
  {
    is: 'buttons',
    label: t('清空'),
    buttons: [
      clear('clearAlarm', '报警', 1),
      clear('clearRunTime', '时间', 2),
      clear('clearOutRongLiang', '容量', 3),
      clear('clearOutNengLiang', '能量', 4),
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
  pair(t('提示音'), 'buzzer', 'BUZZER', [t('开启'), 'on'], [t('关闭'), 'off']),
  pair(t('按键锁'), 'keylock', 'LOCK', [t('锁定'), 'red'], [t('解锁'), 'green']),
  { ...pair('MPPT', 'mppt', 'mppt-sw', [t('MPPT开启'), 'on'], [t('MPPT关闭'), 'off']), is: 'switch' },
  title('保护参数'),
  number('underv', '欠压保护', 'S-LVP'),
  number('overv', '过压保护', 'S-OVP', { asReading: true }),
  number('overi', '过流保护', 'S-OCP', { asReading: true }),
  number('maxp', '最大功率', 'S-OPP'),
  // Typed in "m", although a single supply takes this method for hours.
  number('maxt', '最大时间', 'S-OHP_H', { own: { unit: 'm', maxIntegerDigits: 5 } }),
  number('maxcap', '最大容量', 'S-OAH'),
  number('maxe', '最大能量', 'S-OWH'),
  number('overtmp', '过温保护', 'S-OTP'),
  number('probetmp', '探头过温', 'S-ETP'),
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
