/** Corrects the local times of `Date` after the phone has changed its time zone. Browsers do this by themselves. */
export const timeZone = {
  /** The phone's present time zone, such as "Asia/Shanghai". */
  getName: (): string => Intl.DateTimeFormat().resolvedOptions().timeZone,
  /** Returns whether `Date` now uses the phone's present time zone. */
  update: (): boolean => true,
};
