/**
 * Updates the app's local times if the phone has changed its time zone while the app was in the background, for example
 * after a flight. If this isn't possible, restarts the app.
 */
import { appInBackground } from './platform/appState';
import { userInput } from './platform/input/userInput';
import { phone } from './platform/phone';
import { timeZone } from './platform/timeZone';
import { runAfter, runEvery } from './platform/timers';
import { openOverlays, openScreens } from './widgets/overlay/overlays';

/** How long an iPhone may need after the return to tell the app its new time zone, in ms. */
const noticeTime = 1000;
/** How long after a tap the app may still be sending a command, in ms. A restart would lose this command. */
const commandTime = 10_000;

/** Whether the user only looks at the device list, so that a restart of the app interrupts nothing. */
const canRestart = () =>
  openScreens.front?.startsWith('WoDeSheBeiIndexScreen-') === true &&
  openOverlays.size === 0 &&
  userInput.timeSinceLast() > commandTime;

/** Returns a function that stops watching. */
export function watchTimeZone(): () => void {
  /** The last time zone that `Date` is known to have used. */
  let zoneOfDates = timeZone.getName();
  let cancelTimer = () => {};
  const restartIfPossible = () => {
    if (!canRestart()) return;
    cancelTimer();
    phone.restartApp();
  };
  const updateOrRestart = () => {
    const currentZone = timeZone.getName();
    const isUpdated = timeZone.update();
    if (isUpdated) zoneOfDates = currentZone;
    // Only a new time zone is a reason to restart. Otherwise the app might restart again and again.
    if (currentZone === zoneOfDates) return;
    cancelTimer = runEvery(1000, restartIfPossible);
    restartIfPossible();
  };
  const stopWatching = appInBackground.onChange(isInBackground => {
    cancelTimer();
    if (!isInBackground) cancelTimer = runAfter(noticeTime, updateOrRestart);
  });
  return () => {
    cancelTimer();
    stopWatching();
  };
}
