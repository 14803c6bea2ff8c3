/** The days of the week, as numbers from 0 for Sunday to 6. In the `weekMask` of a device, bit n stands for day n. */
import { joinTexts, t } from '../../shell/i18n';

export const weekdays: readonly number[] = [0, 1, 2, 3, 4, 5, 6];

export const daysFromMask = (weekMask: number): number[] => weekdays.filter(day => weekMask & (1 << day));
export const maskFromDays = (days: readonly number[]): number => days.reduce((mask, day) => mask | (1 << day), 0);

const shortNameKeys = ['SC100011', 'SC100012', 'SC100013', 'SC100014', 'SC100015', 'SC100016', 'SC100017'] as const;
const longNameKeys = [
  'WEATHER100011',
  'WEATHER100012',
  'WEATHER100013',
  'WEATHER100014',
  'WEATHER100015',
  'WEATHER100016',
  'WEATHER100017',
] as const;

/** Returns the short name of a weekday ("xing qi ji"): "SUN" or "日". */
export const isXingQiJi = (day: number): string => t(shortNameKeys[day]!);
/** Returns the name of a weekday: "SUN" or "周日". */
export const weekdayName = (day: number): string => t(longNameKeys[day]!);

/**
 * Returns the text after "Every" for the days on which an alarm or a timer repeats ("chong fu"): "Day" or "MON FRI".
 */
export const getChongFuStr = (days: readonly number[], everyDay = days.length === 7): string =>
  everyDay ? t('SC100032') : joinTexts(...days.map(day => `${t('SC100033')}${isXingQiJi(day)} `));

/** Keeps Chinese texts from wrapping within the name of a day, such as "周日", with an invisible "word joiner". */
export const keepDayNamesWhole = (text: string) => text.replaceAll('周', '周\u2060');
