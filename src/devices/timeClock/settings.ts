/** Parses the settings that a time clock reports, and lists the time zones and cities that the user can choose from. */
import { keepChinese } from '../../shell/i18n';
import type { Report } from '../../shell/links/report';
import { parseNumber } from '../kit/readings/parseNumber';
import { equalsCode, parseShortText } from '../kit/readings/readings';

const easternOffsets = Array.from({ length: 12 }, (_, n) => n + 1);
const westernOffsets = easternOffsets.map(offset => -offset);
/** The time zones that the user can choose from. Each value is in hours ahead of UTC. */
export const clockUtcTable = [0, ...easternOffsets, ...westernOffsets].map(offset => ({
  label: formatTimezone(offset),
  value: offset,
}));

/** Chinese cities that ban cars on some days, depending on the number plate. The clock uses the index in this list. */
export const limitCityTable = keepChinese('北京 天津 兰州 杭州 长春 南昌 成都 贵阳 哈尔滨 武汉 上海 深圳').split(' ');

/** Returns a text such as "UTC+8". Empty if the offset is unknown. */
function formatTimezone(offset: unknown): string {
  if (offset === 0) return 'UTC';
  const text = parseShortText(offset);
  if (!text) return '';
  return text.startsWith('-') ? `UTC${text}` : `UTC+${text}`;
}

/** Returns the list that `backlightTimePositions` describes, or zeros if the report has no valid list. */
function parseAutoBacklight(value: unknown): number[] {
  const numbers = Array.isArray(value) ? value.map(parseNumber) : [];
  const isValid = numbers.length === 7 && numbers.every(Number.isFinite);
  return isValid ? numbers : [0, 0, 0, 0, 0, 0, 0];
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
