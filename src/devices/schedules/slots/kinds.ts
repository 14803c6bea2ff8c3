/** The kinds of schedule: all that differs between their lists, and between their editors. */
import type { RouteName } from '../../../navigation/routes';
import { keepChinese, t, type TextKey } from '../../../shell/i18n';
import { unitSymbol } from '../../kit/readings/degrees';
import { shiftAndRound, shiftDecimalPoint } from '../../kit/readings/decimals';
import type { ScheduleParams } from './slot';

type Range = readonly [min: number, max: number, message: TextKey];
export type Pair<T> = readonly [first: T, second: T];

export interface SlotKind {
  editorRoute: RouteName;
  /** A slot lasts from a start to an end, both of today. Otherwise it has one time, and a once slot a date. */
  hasEnd: boolean;
  /** The names of modes 0 and 1, where the mode is shown. */
  modes?: Pair<string>;
  decimals: 0 | 1;
  unit: string;
  listLabels: Pair<string>;
  editorLabels: Pair<string>;
  /** Headings of the editor. */
  timeTitle: string;
  actionTitle: string;
  /** A field is cleaned at every key and rewritten when it is left. Otherwise it goes on showing what was typed. */
  normalizesInput: boolean;
  ranges: Pair<Range>;
}

const ranges = {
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

const rangesOf = ({ unit }: Device) => ranges[unit === 'C' ? 'C' : 'F'];

const temperature: CreateSlotKind = device => {
  const { isNewVersion, isGaoWen, unit } = device;
  const { value, hysteresis, wideValue, wideHysteresis } = rangesOf(device);
  const labels: Pair<string> = isNewVersion
    ? [`${t('WENDURIZHI开始')}：`, `${t('YAOKONG暂停')}：`]
    : [`${t('INDEXWENDU01设定')}：`, `${t('INDEXWENDU01回差')}：`];
  return {
    editorRoute: 'XiuGaiWenKongScreen',
    hasEnd: false,
    modes: [t('INDEXWENDU01加热'), t('INDEXWENDU01制冷')],
    decimals: 1,
    unit: unitSymbol(unit),
    listLabels: labels,
    editorLabels: labels,
    timeTitle: t('SC10006'),
    actionTitle: t('SC100018'),
    normalizesInput: !isGaoWen,
    ranges: isGaoWen ? [wideValue, wideHysteresis] : [value, isNewVersion ? value : hysteresis],
  };
};

export const slotKinds = {
  temperature,
  level: device => ({
    ...temperature({ ...device, unit: 'C' }),
    editorRoute: 'XiuGaiWenKongYeWeiDingZhiScreen',
    modes: [keepChinese('递增'), keepChinese('递减')],
    decimals: 0,
    unit: '%',
  }),
  coldStore: device => ({
    ...temperature(device),
    editorRoute: 'XiuGaiWenKongLengKuScreen',
    hasEnd: true,
    modes: undefined,
    editorLabels: [keepChinese('开机:'), keepChinese('关机:')],
    timeTitle: keepChinese('执行时间'),
    actionTitle: keepChinese('执行动作'),
    normalizesInput: false,
    ranges: [rangesOf(device).wideValue, rangesOf(device).wideValue],
  }),
} satisfies Record<string, CreateSlotKind>;

export const startLabel = keepChinese('开始时间:');
export const endLabel = keepChinese('结束时间:');

/** A value as it travels, in the form that people read. */
export const formatValue = (value: number, { decimals }: SlotKind, { isGaoWen }: Device): string =>
  (isGaoWen ? shiftDecimalPoint(value, 0) : shiftAndRound(value, 1, decimals)) ?? '';
