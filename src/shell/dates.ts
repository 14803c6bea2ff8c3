/** The phone's clock as the numbers and texts that devices and the back end expect. */
export const twoDigits = (value: number): string => String(value).padStart(2, '0');

/** Seconds as mm:ss, or minutes as hh:mm. The first part keeps all its digits. */
export const formatBase60 = (count: number): string => `${twoDigits(Math.floor(count / 60))}:${twoDigits(count % 60)}`;

const tokenFormatters: Record<string, (d: Date) => string> = {
  yyyy: d => String(d.getFullYear()),
  yy: d => String(d.getFullYear()).slice(2),
  M: d => String(d.getMonth() + 1),
  MM: d => twoDigits(d.getMonth() + 1),
  d: d => String(d.getDate()),
  dd: d => twoDigits(d.getDate()),
  hh: d => twoDigits(d.getHours()),
  HH: d => twoDigits(d.getHours()),
  mm: d => twoDigits(d.getMinutes()),
  ss: d => twoDigits(d.getSeconds()),
};

export const DateUtils = {
  /** Whole Unix seconds: the "time" of every device message. */
  getTimeStamp: (): number => Math.trunc(Date.now() / 1000),

  /** Runs of one letter are tokens, all else is copied. "hh" is the 24-hour clock. */
  formatDate: (date: Date, pattern?: string): string =>
    (pattern || 'yyyy-MM-dd hh:mm:ss').replace(/([a-z])\1*/gi, token => tokenFormatters[token]?.(date) ?? token),

  /** The wall time at UTC+8, which the back end's timers are kept in. */
  formatBjTime: (date: Date): string =>
    new Date(date.getTime() + 8 * 3_600_000).toISOString().slice(0, 16).replace('T', ' '),

  /** Both give the instant itself, whatever the phone's time zone: `formatDate` makes the text. */
  formatTimeZone: (ms: number): Date => new Date(ms),
  formatTimeZoneZero: (seconds: number): Date => new Date(seconds * 1000),

  /** Hours east of UTC, with a fraction where the zone has one. */
  getTimezone: (): number => -new Date().getTimezoneOffset() / 60 || 0,

  /** Today at the local time of day of the given instant, in Unix seconds. */
  convertToToday(seconds: number): number {
    const timeOfDay = new Date(seconds * 1000);
    const today = new Date();
    today.setHours(timeOfDay.getHours(), timeOfDay.getMinutes(), timeOfDay.getSeconds(), 0);
    return Math.floor(today.getTime() / 1000);
  },
};

/**
 * The instant on another day, at its own time of day. These two leave alone what is so already: in the hour that comes
 * twice when summer time ends, setting any field moves an instant to the first of the two.
 */
export function withDay(instant: Date, day: Date): Date {
  const result = new Date(instant);
  if (day.toDateString() !== instant.toDateString())
    result.setFullYear(day.getFullYear(), day.getMonth(), day.getDate());
  return result;
}

/** The instant at another hour and minute; its date and its seconds stay. */
export function withTime(instant: Date, time: Date): Date {
  const result = new Date(instant);
  if (time.getHours() !== instant.getHours() || time.getMinutes() !== instant.getMinutes())
    result.setHours(time.getHours(), time.getMinutes());
  return result;
}
