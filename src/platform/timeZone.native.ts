/**
 * Corrects the local times of `Date` after the phone has changed its time zone. Hermes, the phones' JavaScript engine,
 * caches the zone's offsets from UTC.
 */
import { getCalendars } from 'expo-localization';

import type { timeZone as inBrowser } from './timeZone';

const getName = () => getCalendars()[0]?.timeZone ?? '';

const formatTime = (date: Date, timeZoneName: string) =>
  date.toLocaleString('en-US', { timeZone: timeZoneName, day: 'numeric', hour: 'numeric', minute: 'numeric' });

/** Compares the local time of `Date` with that of `Intl`, which doesn't use the cache. */
function isCacheOutdated(): boolean {
  const now = new Date();
  const localTime = new Date(now.getTime() - now.getTimezoneOffset() * 60_000);
  try {
    return formatTime(now, getName()) !== formatTime(localTime, 'GMT');
  } catch {
    // `Intl` doesn't know this time zone.
    return false;
  }
}

export const timeZone = {
  getName,
  update() {
    if (!isCacheOutdated()) return true;
    // Hermes notices the new time zone when it needs an offset that isn't cached. So ask for the offsets of many years.
    for (let year = 1970; year < 2038; year++) new Date(Date.UTC(year, 0)).getTimezoneOffset();
    return !isCacheOutdated();
  },
} satisfies typeof inBrowser;
