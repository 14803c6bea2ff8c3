/** Dates and times in the formats that devices and the back end use. */

export const twoDigits = (value: number): string => String(value).padStart(2, '0');

/** Formats seconds as "mm:ss", or minutes as "hh:mm". The first part can have more than two digits. */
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
  /** The current time in Unix seconds, for the field "time" of messages to devices. */
  getTimeStamp: (): number => Math.trunc(Date.now() / 1000),

  /** Replaces the tokens of `tokenFormatters` in the pattern. "hh" is the hour from 00 to 23. */
  formatDate: (date: Date, pattern?: string): string =>
    (pattern || 'yyyy-MM-dd hh:mm:ss').replace(/([a-z])\1*/gi, token => tokenFormatters[token]?.(date) ?? token),

  /** Beijing time (UTC+8), which the back end uses for timers. */
  formatBjTime: (date: Date): string =>
    new Date(date.getTime() + 8 * 3_600_000).toISOString().slice(0, 16).replace('T', ' '),

  /** Converts Unix milliseconds. Doesn't depend on the time zone, despite its name. */
  formatTimeZone: (ms: number): Date => new Date(ms),
  /** Converts Unix seconds. Doesn't depend on the time zone, despite its name. */
  formatTimeZoneZero: (seconds: number): Date => new Date(seconds * 1000),

  /** The phone's time zone in hours ahead of UTC, such as 8 or 5.75. For UTC itself, `|| 0` turns -0 into 0. */
  getTimezone: (): number => -new Date().getTimezoneOffset() / 60 || 0,

  /** Returns the same local time of day, but today. The argument and the result are in Unix seconds. */
  convertToToday(seconds: number): number {
    const timeOfDay = new Date(seconds * 1000);
    const today = new Date();
    today.setHours(timeOfDay.getHours(), timeOfDay.getMinutes(), timeOfDay.getSeconds(), 0);
    return Math.floor(today.getTime() / 1000);
  },
};

/** Returns the date of `day` with the time of `instant`. */
export function moveToDay(instant: Date, day: Date): Date {
  const result = new Date(instant);
  // Change the `Date` only if necessary. When summer time ends, an hour occurs twice, and setting any field of a `Date`
  // moves a time in the second of these hours to the first.
  if (day.toDateString() !== instant.toDateString())
    result.setFullYear(day.getFullYear(), day.getMonth(), day.getDate());
  return result;
}

/** Returns the date and the seconds of `instant` with the hour and the minute of `time`. */
export function moveToTime(instant: Date, time: Date): Date {
  const result = new Date(instant);
  // Like `moveToDay`, change the `Date` only if necessary.
  if (time.getHours() !== instant.getHours() || time.getMinutes() !== instant.getMinutes())
    result.setHours(time.getHours(), time.getMinutes());
  return result;
}
