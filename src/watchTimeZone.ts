/** Notices when the phone has changed its time zone while the app was in the background, for example after a flight. */
import { when } from 'mobx';

import { appInBackground } from './platform/appState';
import { phone } from './platform/phone';
import { timeZone } from './platform/timeZone';
import { runAfter } from './platform/timers';
import { openOverlays, openScreens } from './widgets/overlay/overlays';

/** How long an iPhone may need after the return to tell the app its new time zone, in ms. */
const noticeTime = 1000;

/** Whether the user sees only the device list, so that a restart of the app interrupts nothing. */
const isDeviceListInFront = () =>
  openScreens.front?.startsWith('WoDeSheBeiIndexScreen-') === true && openOverlays.size === 0;

/** Returns a function that stops watching. */
export function watchTimeZone(): () => void {
  const nameAtStart = timeZone.getName();
  let cancelRestart = () => {};
  const update = () => {
    cancelRestart();
    // Only a new time zone is a reason to restart. Otherwise the app might restart again and again.
    if (timeZone.update() || timeZone.getName() === nameAtStart) return;
    cancelRestart = when(isDeviceListInFront, () => phone.restartApp());
  };
  return appInBackground.onChange(isInBackground => {
    if (!isInBackground) runAfter(noticeTime, update);
  });
}
