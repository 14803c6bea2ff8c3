/** The days of the week by their numbers, 0 for Sunday, and the `weekMask` of devices, whose bit n is day n. */
import { joined, t } from '../../shell/i18n';

export const weekdays: readonly number[] = [0, 1, 2, 3, 4, 5, 6];

export const daysOfMask = (weekMask: number): number[] => weekdays.filter(day => weekMask & (1 << day));
export const maskOfDays = (days: readonly number[]): number => days.reduce((mask, day) => mask | (1 << day), 0);

const short = ['SC100011', 'SC100012', 'SC100013', 'SC100014', 'SC100015', 'SC100016', 'SC100017'] as const;
const long = [
  'WEATHER100011',
  'WEATHER100012',
  'WEATHER100013',
  'WEATHER100014',
  'WEATHER100015',
  'WEATHER100016',
  'WEATHER100017',
] as const;

/** "SUN" or "日". */
export const isXingQiJi = (day: number): string => t(short[day]!);
/** "SUN" or "周日". */
export const weekdayName = (day: number): string => t(long[day]!);

/** What follows "Every" in a list: the days in the order given. */
export const getChongFuStr = (days: readonly number[], everyDay = days.length === 7): string =>
  everyDay ? t('SC100032') : joined(...days.map(day => `${t('SC100033')}${isXingQiJi(day)} `));

/** A line of Chinese may break anywhere, but not within the name of a day. */
export const unbroken = (text: string) => text.replaceAll('周', '周\u2060');
