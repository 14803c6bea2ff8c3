/** Parses the settings that a time clock reports, and lists the time zones and cities that the user can choose from. */
import { keepChinese } from '../../shell/i18n';
import type { Report } from '../../shell/links/report';
import { parseNumber } from '../kit/readings/parseNumber';
import { equalsCode, parseShortText } from '../kit/readings/readings';

const hourOffsets = Array.from({ length: 12 }, (_, n) => n + 1);
export const clockUtcTable = [0, ...hourOffsets, ...hourOffsets.map(n => -n)].map(value => ({
  label: formatTimezone(value),
  value,
}));

/** Chinese cities that ban cars on some days, depending on the number plate. The clock uses the index in this list. */
export const limitCityTable = keepChinese('北京 天津 兰州 杭州 长春 南昌 成都 贵阳 哈尔滨 武汉 上海 深圳').split(' ');

function formatTimezone(offset: unknown): string {
  const text = parseShortText(offset);
  if (offset === 0) return 'UTC';
  return text ? `UTC${text.startsWith('-') ? '' : '+'}${text}` : '';
}

/** Returns the list that `backlightTimePositions` describes, or zeros if the report has no valid list. */
function parseAutoBacklight(value: unknown): number[] {
  const numbers = Array.isArray(value) ? value.map(parseNumber) : [];
  return numbers.length === 7 && numbers.every(Number.isFinite) ? numbers : [0, 0, 0, 0, 0, 0, 0];
}

/** Numbers that are missing in the report are `NaN`. */
export const parseSettings = (report: Report) => ({
  /** The time zone, in hours ahead of UTC. */
  UTC: parseNumber(report.UTC),
  zoneLabel: formatTimezone(report.UTC),
  /** 12 or 24 hours. */
  Format: parseNumber(report.Format),
  /** Whether the sleep mode is on. */
  SLEEP: report.SLEEP === undefined ? undefined : equalsCode(report.SLEEP, 1),
  /** The backlight level, from 1 to 8. */
  BL: parseNumber(report.BL),
  /** The automatic backlight. */
  ABL: parseAutoBacklight(report['A-BL']),
  /** The index of the city in `limitCityTable`. */
  LIMIT: parseNumber(report.LIMIT),
});
