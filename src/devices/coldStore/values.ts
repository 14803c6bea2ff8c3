/** Every number that is set on a cold store, and the dialogs that set them. Their texts are Chinese in both languages. */
import { chinese } from '../../shell/i18n';

/** The three lists that a cold store reports: its status, and by their methods the settings of cooling and of defrost. */
export type Source = 'status' | 'col_set' | 'def_set';

export interface Place {
  from: Source;
  at: number;
  /** Without them it stands as it was reported. */
  decimals?: number;
}

export interface Value extends Place {
  label: string;
  unit: string;
  /** What is typed beyond them becomes the bound, and `warning` says so. */
  bounds: readonly [least: number, most: number];
  warning?: string;
  /** What Confirm says of a text without a digit. */
  empty?: string;
  /** The number pad: it has no minus. */
  numeric?: true;
  /** A switch beside the field: where it stands, and its command. */
  toggle?: Place & { method: string };
}

const degrees = { decimals: 1, unit: '℃', bounds: [-40, 110] } as const;
const threshold = { ...degrees, warning: chinese('温度限制-40.0℃到110.0℃') };
const start = { ...degrees, from: 'status', label: chinese('开机') } as const;
const stop = { ...degrees, from: 'status', label: chinese('关机') } as const;
const correction = {
  ...degrees,
  from: 'status',
  label: chinese('修正温度'),
  bounds: [-10, 10],
  warning: chinese('温度限制-10.0℃到10.0℃'),
  empty: chinese('温度不能为空'),
} as const;
const runTime = { from: 'status', decimals: 0, numeric: true, empty: chinese('不能为空') } as const;

/** The set points of the page, each by the command that writes it. */
export const setPoints = {
  c_start: { ...start, at: 6 },
  c_stop: { ...stop, at: 7 },
  d_start: { ...start, at: 10 },
  d_stop: { ...stop, at: 11 },
} satisfies Record<string, Value>;
export type SetPoint = keyof typeof setPoints;

export interface Dialog {
  title: string;
  /** The list that it asks for when it opens. */
  query?: Exclude<Source, 'status'>;
  /** One value goes out alone, several as a list. */
  command: string;
  rows: readonly Value[];
  /** Has no field, and goes back behind the rows. */
  carried?: Place;
  /** Minutes that can only be read. */
  total?: Place;
  /** The page's pending edit ends with its opening. */
  endsEdit?: true;
  /** Also a tap on its title or a label closes it. */
  closesEasily?: true;
}

const manualRun = { endsEdit: true, closesEasily: true } as const;

export const dialogs = {
  coolingRun: {
    ...manualRun,
    title: chinese('手动制冷'),
    command: 'c_man_t',
    rows: [{ ...runTime, at: 8, label: chinese('制冷时间'), unit: chinese('小时'), bounds: [1, 24] }],
  },
  defrostRun: {
    ...manualRun,
    title: chinese('手动化霜'),
    command: 'd_man_t',
    rows: [{ ...runTime, at: 12, label: chinese('化霜时间'), unit: chinese('分钟'), bounds: [1, 60] }],
  },
  storeCorrection: {
    title: chinese('冷库温度修正'),
    command: 'c_fix',
    rows: [{ ...correction, at: 16 }],
  },
  defrostCorrection: {
    title: chinese('化霜温度修正'),
    command: 'd_fix',
    rows: [{ ...correction, at: 17 }],
  },
  cooling: {
    title: chinese('制冷设置'),
    query: 'col_set',
    command: 'col_set',
    rows: [
      {
        from: 'col_set',
        at: 0,
        decimals: 0,
        numeric: true,
        label: chinese('制冷延时'),
        unit: chinese('秒'),
        bounds: [0, 300],
        warning: chinese('制冷延时间限制0-300秒'),
        empty: chinese('延时时间不能为空'),
      },
      {
        ...threshold,
        from: 'col_set',
        at: 1,
        label: chinese('高温报警'),
        empty: chinese('高温阈值不能为空'),
        toggle: { from: 'col_set', at: 3, method: 'col_otpsw' },
      },
      {
        ...threshold,
        from: 'col_set',
        at: 2,
        label: chinese('低温报警'),
        empty: chinese('低温阈值不能为空'),
        toggle: { from: 'col_set', at: 4, method: 'col_ltpsw' },
      },
    ],
    total: { from: 'col_set', at: 5, decimals: 0 },
  },
  defrost: {
    title: chinese('化霜设置'),
    query: 'def_set',
    command: 'def_set',
    rows: [
      {
        from: 'def_set',
        at: 0,
        decimals: 0,
        numeric: true,
        label: chinese('滴水时间'),
        unit: chinese('分'),
        bounds: [1, 10],
        warning: chinese('滴水时间限制1-10分钟'),
        empty: chinese('滴水时间不能为空'),
      },
      {
        ...threshold,
        from: 'def_set',
        at: 1,
        label: chinese('停止温度'),
        empty: chinese('停止温度不能为空'),
        toggle: { from: 'def_set', at: 2, method: 'def_otpsw' },
      },
    ],
    carried: { from: 'def_set', at: 2, decimals: 1 },
    total: { from: 'def_set', at: 3, decimals: 0 },
  },
  cycle: {
    title: chinese('周期设置'),
    command: 'cy_modify',
    closesEasily: true,
    rows: [
      {
        from: 'status',
        at: 21,
        numeric: true,
        label: chinese('化霜周期'),
        unit: chinese('小时'),
        bounds: [1, 24],
        warning: chinese('化霜周期限制1-24小时'),
        empty: chinese('化霜周期不能为空'),
      },
      {
        from: 'status',
        at: 22,
        numeric: true,
        label: chinese('化霜时间'),
        unit: chinese('分钟'),
        bounds: [1, 60],
        warning: chinese('化霜时间限制1-60分钟'),
        empty: chinese('化霜时间不能为空'),
      },
    ],
  },
} satisfies Record<string, Dialog>;
