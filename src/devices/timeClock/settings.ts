/** The time clock's settings, read from its report, and the lists that they are chosen from. */
import { keepChinese } from '../../shell/i18n';
import type { Report } from '../../shell/links/report';
import { numberOf } from '../kit/readings/numberOf';
import { isCode, textOf } from '../kit/readings/readings';

const hourOffsets = Array.from({ length: 12 }, (_, n) => n + 1);
export const clockUtcTable = [0, ...hourOffsets, ...hourOffsets.map(n => -n)].map(value => ({
  label: zoneLabel(value),
  value,
}));

/** Where cars are kept off the roads by their number plates. The clock is told the place in this list. */
export const limitCityTable = keepChinese('北京 天津 兰州 杭州 长春 南昌 成都 贵阳 哈尔滨 武汉 上海 深圳').split(' ');

function zoneLabel(offset: unknown): string {
  const text = textOf(offset);
  if (offset === 0) return 'UTC';
  return text ? `UTC${text.startsWith('-') ? '' : '+'}${text}` : '';
}

/** On or off; then hour, minute and level of the first time, and of the second. */
function parseAutoBacklight(value: unknown): number[] {
  const numbers = Array.isArray(value) ? value.map(numberOf) : [];
  return numbers.length === 7 && numbers.every(Number.isFinite) ? numbers : [0, 0, 0, 0, 0, 0, 0];
}

/** A number that the report doesn't tell is NaN. */
export const parseSettings = (report: Report) => ({
  UTC: numberOf(report.UTC),
  zoneLabel: zoneLabel(report.UTC),
  Format: numberOf(report.Format),
  SLEEP: report.SLEEP === undefined ? undefined : isCode(report.SLEEP, 1),
  BL: numberOf(report.BL),
  ABL: parseAutoBacklight(report['A-BL']),
  LIMIT: numberOf(report.LIMIT),
});
