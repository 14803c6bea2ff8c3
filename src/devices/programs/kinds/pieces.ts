/** The phrases of cards and the lines of forms that several kinds have. */
import { DateUtils } from '../../../shell/dates';
import { chinese, t } from '../../../shell/i18n';
import { daysOfMask, weekdayName } from '../../../widgets/wheels/week';
import { scaled } from '../../kit/readings/decimals';
import type { Rule } from '../numbers/rules';
import type { Execute, FormCell, FormLine, Phrase } from './kind';
import type { NumberSlot, Program } from './program';

export const aiList = (write: string) => ({ read: 'rAiList', write, remove: 'dAiList' });

export const aiStart = (type: number, how: Omit<Execute, 'start'>): Execute => ({
  start: id => ['AiStart', [type, id]],
  ...how,
});

export const known = (value: number | string | undefined): string => String(value ?? '--');

/** A supply's whole number with its decimals. */
export const rawText = (value: number | undefined, decimals: number | undefined): string =>
  known(decimals === undefined ? undefined : scaled(value, decimals, decimals));

export const timeOfDay = (seconds = 0, withSeconds = false): string =>
  DateUtils.formatDate(new Date(seconds * 1000), withSeconds ? 'hh:mm:ss' : 'hh:mm');

export const titleOf = ({ id, customName }: Program): string => `${id}.${customName}`;

export const startsAt = ({ executionTime }: Program, withSeconds?: true): Phrase => [
  t('SC10006'),
  timeOfDay(executionTime, withSeconds),
];

const dayCharacters = chinese('日一二三四五六');

export function repeats({ weekMask }: Program, translated?: true): Phrase {
  const days = daysOfMask(weekMask);
  const names = days.map(day => (translated ? weekdayName(day) : chinese('周') + dayCharacters.charAt(day)));
  const everyDay = translated ? t('WEATHER每天') : chinese('每日');
  return [t('DIANYUANAI重复模式'), days.length === 7 ? everyDay : names.join('、') || t('DIANYUANAI单次')];
}

export const runs = ({ loopCount }: Program): Phrase => [
  t('DIANYUANAI循环次数'),
  `${known(loopCount)} ${t('ALISLSINDEX次')}`,
];

export const pause = (length: number | string | undefined, unit: string): Phrase => [
  t('DIANYUANAI循环间隔'),
  `${known(length)} ${unit}`,
];

/** How the cards of scans and curves begin. */
export const loopedCard = (program: Program, length: number | string | undefined, unit: string, lines: Phrase[][]) => ({
  title: titleOf(program),
  lines: [[startsAt(program)], [repeats(program)], [runs(program), pause(length, unit)], ...lines],
});

export const action = (text: string): Phrase => [t('DIANYUANAI执行动作'), text];

export const loopFields = (count: Rule, interval: Rule, hint?: string) => ({
  loopCount: { label: t('DIANYUANAI循环次数'), rule: count },
  loopInterval: { label: t('DIANYUANAI循环间隔'), hint, rule: interval },
});

export const number = (slot: NumberSlot): FormCell => ({ is: 'number', slot });

export const startTime = { is: 'time', slot: 'executionTime', label: 'DIANYUANAI执行时间' } as const satisfies FormLine;

/** How the forms of sequences, scans and curves begin. */
export const namedAndLooped: FormLine[][] = [
  [{ is: 'name' }, startTime, { is: 'week' }],
  [number('loopCount'), number('loopInterval')],
];
