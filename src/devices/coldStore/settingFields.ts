/**
 * The values of a cold store that the user can change, and the dialogs for them. Most texts are Chinese in every
 * language.
 */
import { keepChinese } from '../../shell/i18n';

/** The lists that a cold store reports: its status, the settings for cooling, and the settings for defrosting. */
export type ListName = 'status' | 'col_set' | 'def_set';

export interface ListPosition {
  list: ListName;
  position: number;
  /** Without this option, the reported number isn't rounded. */
  decimals?: number;
}

export interface SettingField extends ListPosition {
  label: string;
  unit: string;
  /** If the user types a number outside these bounds, the nearest bound replaces it, and the dialog shows `warning`. */
  bounds: readonly [min: number, max: number];
  warning?: string;
  /** Shown if the user confirms the dialog while the field has no digits. */
  emptyWarning?: string;
  /** Opens the phone's numeric keyboard, which may have no minus key. */
  usesNumericKeyboard?: true;
  /** Adds a switch next to the field. `method` belongs to the command that changes the switch. */
  toggle?: ListPosition & { method: string };
}

const degrees = { decimals: 1, unit: '℃', bounds: [-40, 110] } as const;
const threshold = { ...degrees, warning: keepChinese('温度限制-40.0℃到110.0℃') };
const start = { ...degrees, list: 'status', label: '开机' } as const;
const stop = { ...degrees, list: 'status', label: '关机' } as const;
const correction = {
  ...degrees,
  list: 'status',
  label: keepChinese('修正温度'),
  bounds: [-10, 10],
  warning: keepChinese('温度限制-10.0℃到10.0℃'),
  emptyWarning: keepChinese('温度不能为空'),
} as const;
const runTime = {
  list: 'status',
  decimals: 0,
  usesNumericKeyboard: true,
  emptyWarning: keepChinese('不能为空'),
} as const;

/**
 * The set points on the cold store's screen. The keys are the methods of the commands that change them. `label` is the
 * key of a text.
 */
export const setPoints = {
  c_start: { ...start, position: 6 },
  c_stop: { ...stop, position: 7 },
  d_start: { ...start, position: 10 },
  d_stop: { ...stop, position: 11 },
} satisfies Record<string, SettingField>;
export type SetPoint = keyof typeof setPoints;

export interface Dialog {
  title: string;
  /** The list that is queried when the dialog opens. */
  query?: Exclude<ListName, 'status'>;
  /** The method of the command that sends the values. Several values are sent as a list. */
  command: string;
  rows: readonly SettingField[];
  /** A value that the dialog doesn't show. The command repeats it after the values of the rows. */
  extraValue?: ListPosition;
  /** The total running time in minutes, which the user can't change. */
  totalMinutes?: ListPosition;
  /** Opening the dialog discards the set point that the user is editing. */
  endsPendingEdit?: true;
  /** The dialog also closes when the user taps its title or a label. */
  closesOnTap?: true;
}

const manualRunDialog = { endsPendingEdit: true, closesOnTap: true } as const;

export const dialogs = {
  coolingRun: {
    ...manualRunDialog,
    title: keepChinese('手动制冷'),
    command: 'c_man_t',
    rows: [{ ...runTime, position: 8, label: keepChinese('制冷时间'), unit: keepChinese('小时'), bounds: [1, 24] }],
  },
  defrostRun: {
    ...manualRunDialog,
    title: keepChinese('手动化霜'),
    command: 'd_man_t',
    rows: [{ ...runTime, position: 12, label: keepChinese('化霜时间'), unit: keepChinese('分钟'), bounds: [1, 60] }],
  },
  storeCorrection: {
    title: keepChinese('冷库温度修正'),
    command: 'c_fix',
    rows: [{ ...correction, position: 16 }],
  },
  defrostCorrection: {
    title: keepChinese('化霜温度修正'),
    command: 'd_fix',
    rows: [{ ...correction, position: 17 }],
  },
  cooling: {
    title: keepChinese('制冷设置'),
    query: 'col_set',
    command: 'col_set',
    rows: [
      {
        list: 'col_set',
        position: 0,
        decimals: 0,
        usesNumericKeyboard: true,
        label: keepChinese('制冷延时'),
        unit: keepChinese('秒'),
        bounds: [0, 300],
        warning: keepChinese('制冷延时间限制0-300秒'),
        emptyWarning: keepChinese('延时时间不能为空'),
      },
      {
        ...threshold,
        list: 'col_set',
        position: 1,
        label: keepChinese('高温报警'),
        emptyWarning: keepChinese('高温阈值不能为空'),
        toggle: { list: 'col_set', position: 3, method: 'col_otpsw' },
      },
      {
        ...threshold,
        list: 'col_set',
        position: 2,
        label: keepChinese('低温报警'),
        emptyWarning: keepChinese('低温阈值不能为空'),
        toggle: { list: 'col_set', position: 4, method: 'col_ltpsw' },
      },
    ],
    totalMinutes: { list: 'col_set', position: 5, decimals: 0 },
  },
  defrost: {
    title: keepChinese('化霜设置'),
    query: 'def_set',
    command: 'def_set',
    rows: [
      {
        list: 'def_set',
        position: 0,
        decimals: 0,
        usesNumericKeyboard: true,
        label: keepChinese('滴水时间'),
        unit: keepChinese('分'),
        bounds: [1, 10],
        warning: keepChinese('滴水时间限制1-10分钟'),
        emptyWarning: keepChinese('滴水时间不能为空'),
      },
      {
        ...threshold,
        list: 'def_set',
        position: 1,
        label: keepChinese('停止温度'),
        emptyWarning: keepChinese('停止温度不能为空'),
        toggle: { list: 'def_set', position: 2, method: 'def_otpsw' },
      },
    ],
    extraValue: { list: 'def_set', position: 2, decimals: 1 },
    totalMinutes: { list: 'def_set', position: 3, decimals: 0 },
  },
  cycle: {
    title: keepChinese('周期设置'),
    command: 'cy_modify',
    closesOnTap: true,
    rows: [
      {
        list: 'status',
        position: 21,
        usesNumericKeyboard: true,
        label: keepChinese('化霜周期'),
        unit: keepChinese('小时'),
        bounds: [1, 24],
        warning: keepChinese('化霜周期限制1-24小时'),
        emptyWarning: keepChinese('化霜周期不能为空'),
      },
      {
        list: 'status',
        position: 22,
        usesNumericKeyboard: true,
        label: keepChinese('化霜时间'),
        unit: keepChinese('分钟'),
        bounds: [1, 60],
        warning: keepChinese('化霜时间限制1-60分钟'),
        emptyWarning: keepChinese('化霜时间不能为空'),
      },
    ],
  },
} satisfies Record<string, Dialog>;
