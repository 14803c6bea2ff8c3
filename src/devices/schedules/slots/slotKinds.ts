/** The differences between the schedules of thermostats, level controllers and cold stores. */
import type { RouteName } from '../../../navigation/routes';
import { keepChinese, t, type TextKey } from '../../../shell/i18n';
import { unitSymbol } from '../../kit/readings/temperatureUnits';
import { shiftAndRound, normalizeDecimal } from '../../kit/readings/decimals';
import type { ScheduleParams } from './slot';

type Range = readonly [min: number, max: number, message: TextKey];
export type Pair<T> = readonly [first: T, second: T];

export interface SlotKind {
  editorRoute: RouteName;
  /** Whether a slot has a start and an end. Otherwise it has one time, and also a date if it runs only once. */
  hasEnd: boolean;
  /** The names of modes 0 and 1. Without them, the mode is not shown. */
  modeNames?: Pair<string>;
  decimals: 0 | 1;
  unit: string;
  /** The labels of the two control values in the list. */
  listLabels: Pair<string>;
  /** The labels of the two control values in the editor. */
  editorLabels: Pair<string>;
  /** The titles of two cards in the editor. */
  timeTitle: string;
  actionTitle: string;
  /**
   * Whether an input removes invalid characters while the user types, and shows the rounded number when it loses the
   * focus. Otherwise, it keeps showing the typed text.
   */
  normalizesInput: boolean;
  /** The valid ranges of the two control values. */
  ranges: Pair<Range>;
}

/** By temperature unit. The wide ranges are for high-temperature models and cold stores. */
const valueRanges = {
  C: {
    value: [-40, 110, 'INDEXWENDU0140110之间'],
    hysteresis: [0.1, 30, 'INDEXWENDU0130之间'],
    wideValue: [-100, 999, 'INDEXWENDU011100999之间'],
    wideHysteresis: [1, 50, 'INDEXWENDU01150之间'],
  },
  F: {
    value: [-40, 230, 'INDEXWENDU0140230之间'],
    hysteresis: [0.1, 54, 'INDEXWENDU01154之间'],
    wideValue: [-148, 1800, 'INDEXWENDU011481800之间'],
    wideHysteresis: [1, 90, 'INDEXWENDU01190之间'],
  },
} satisfies Record<string, Record<string, Range>>;

type Device = Partial<ScheduleParams>;
export type CreateSlotKind = (device: Device) => SlotKind;

const getRangesForUnit = ({ unit }: Device) => valueRanges[unit === 'C' ? 'C' : 'F'];

const createTemperatureKind: CreateSlotKind = device => {
  const { isNewVersion, isGaoWen, unit } = device;
  const { value, hysteresis, wideValue, wideHysteresis } = getRangesForUnit(device);
  const labels: Pair<string> = isNewVersion
    ? [`${t('WENDURIZHI开始')}：`, `${t('YAOKONG暂停')}：`]
    : [`${t('INDEXWENDU01设定')}：`, `${t('INDEXWENDU01回差')}：`];
  const normalRanges: Pair<Range> = isNewVersion ? [value, value] : [value, hysteresis];
  return {
    editorRoute: 'XiuGaiWenKongScreen',
    hasEnd: false,
    modeNames: [t('INDEXWENDU01加热'), t('INDEXWENDU01制冷')],
    decimals: 1,
    unit: unitSymbol(unit),
    listLabels: labels,
    editorLabels: labels,
    timeTitle: t('SC10006'),
    actionTitle: t('SC100018'),
    normalizesInput: !isGaoWen,
    ranges: isGaoWen ? [wideValue, wideHysteresis] : normalRanges,
  };
};

export const slotKinds = {
  temperature: createTemperatureKind,
  level: device => ({
    ...createTemperatureKind({ ...device, unit: 'C' }),
    editorRoute: 'XiuGaiWenKongYeWeiDingZhiScreen',
    modeNames: [keepChinese('递增'), keepChinese('递减')],
    decimals: 0,
    unit: '%',
  }),
  coldStore: device => ({
    ...createTemperatureKind(device),
    editorRoute: 'XiuGaiWenKongLengKuScreen',
    hasEnd: true,
    modeNames: undefined,
    editorLabels: [`${t('开机')}:`, `${t('关机')}:`],
    timeTitle: keepChinese('执行时间'),
    actionTitle: keepChinese('执行动作'),
    normalizesInput: false,
    ranges: [getRangesForUnit(device).wideValue, getRangesForUnit(device).wideValue],
  }),
} satisfies Record<string, CreateSlotKind>;

export const startLabel = keepChinese('开始时间:');
export const endLabel = keepChinese('结束时间:');

/** Formats a control value. High-temperature models report whole units, and all other devices report tenths. */
export function formatSlotValue(value: number, { decimals }: SlotKind, { isGaoWen }: Device): string {
  const text = isGaoWen ? normalizeDecimal(value) : shiftAndRound(value, 1, decimals);
  return text ?? '';
}
