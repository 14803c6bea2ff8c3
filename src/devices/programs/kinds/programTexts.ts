/** The texts and form lines that several kinds of program have in common. */
import { DateUtils } from '../../../shell/dates';
import { keepChinese, t } from '../../../shell/i18n';
import { daysFromMask, weekdayName } from '../../../widgets/wheels/week';
import { formatRawNumber } from '../../kit/readings/decimals';
import type { NumberRule } from '../numbers/rules';
import type { ExecuteOptions, FormCell, FormLine, LabelledText } from './ProgramKind';
import type { NumberFieldName, Program } from './program';

export const createAiListMethods = (write: string) => ({ read: 'rAiList', write, remove: 'dAiList' });

export const createExecuteOptions = (
  type: number,
  options: Omit<ExecuteOptions, 'createStartMessage'>,
): ExecuteOptions => ({
  createStartMessage: id => ['AiStart', [type, id]],
  ...options,
});

export const textOrDashes = (value: number | string | undefined): string => String(value ?? '--');

/** Formats a value that a supply sends as an integer. Returns "--" if the decimals are unknown. */
export const formatRawValue = (value: number | undefined, decimals: number | undefined): string =>
  textOrDashes(decimals === undefined ? undefined : formatRawNumber(value, decimals));

export const formatTimeOfDay = (seconds = 0, withSeconds = false): string =>
  DateUtils.formatDate(new Date(seconds * 1000), withSeconds ? 'hh:mm:ss' : 'hh:mm');

export const programTitle = ({ id, customName }: Program): string => `${id}.${customName}`;

export const startTimeText = (
  { executionTime }: Program,
  { withSeconds }: { withSeconds?: boolean } = {},
): LabelledText => [t('SC10006'), formatTimeOfDay(executionTime, withSeconds)];

const dayCharacters = keepChinese('日一二三四五六');

/** The weekdays on which a program runs. Without `translated`, they are Chinese in all languages. */
export function repeatText({ weekMask }: Program, { translated }: { translated?: boolean } = {}): LabelledText {
  return [t('DIANYUANAI重复模式'), formatDays(daysFromMask(weekMask), translated)];
}

function formatDays(days: readonly number[], translated = false): string {
  if (!days.length) return t('DIANYUANAI单次');
  if (days.length === 7) return translated ? t('WEATHER每天') : keepChinese('每日');
  const getDayName = (day: number) => (translated ? weekdayName(day) : keepChinese('周') + dayCharacters.charAt(day));
  return days.map(getDayName).join('、');
}

export const loopCountText = ({ loopCount }: Program): LabelledText => [
  t('DIANYUANAI循环次数'),
  `${textOrDashes(loopCount)} ${t('ALISLSINDEX次')}`,
];

export const loopIntervalText = (interval: number | string | undefined, unit: string): LabelledText => [
  t('DIANYUANAI循环间隔'),
  `${textOrDashes(interval)} ${unit}`,
];

/** The card of a scan or a curve. `lines` follow the lines about the start and the loops, which both kinds have. */
export const createLoopedCard = (
  program: Program,
  interval: number | string | undefined,
  unit: string,
  lines: LabelledText[][],
) => ({
  title: programTitle(program),
  lines: [
    [startTimeText(program)],
    [repeatText(program)],
    [loopCountText(program), loopIntervalText(interval, unit)],
    ...lines,
  ],
});

export const actionText = (text: string): LabelledText => [t('DIANYUANAI执行动作'), text];

export const createLoopFields = (count: NumberRule, interval: NumberRule, hint?: string) => ({
  loopCount: { label: t('DIANYUANAI循环次数'), rule: count },
  loopInterval: { label: t('DIANYUANAI循环间隔'), hint, rule: interval },
});

export const createNumberCell = (fieldName: NumberFieldName): FormCell => ({ type: 'number', fieldName });

export const startTimeLine = {
  type: 'time',
  fieldName: 'executionTime',
  label: 'DIANYUANAI执行时间',
} as const satisfies FormLine;

/** The first two cards in the forms of sequences, scans and curves. */
export const nameAndLoopCards: FormLine[][] = [
  [{ type: 'name' }, startTimeLine, { type: 'week' }],
  [createNumberCell('loopCount'), createNumberCell('loopInterval')],
];
