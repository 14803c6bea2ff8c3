/**
 * Keeps the display on during an operation. Otherwise the phone turns it off after a while without a touch, and an
 * iPhone then suspends the app.
 */
import { activateKeepAwakeAsync, deactivateKeepAwake } from 'expo-keep-awake';

import { createDisplayLock } from './createDisplayLock';
import type { KeepDisplayOn } from './keepDisplayOn';

/** Distinguishes this lock from the one of Expo's development tools. */
const tag = 'operation';

export const keepDisplayOn = createDisplayLock(async isLocked => {
  // Also unlock before a new lock. On Android, unlocking fails after the back key has closed the app's window. The
  // library then believes that the display is still locked, and ignores the next lock.
  const unlocking = deactivateKeepAwake(tag);
  if (!isLocked) return unlocking;
  await unlocking.catch(() => undefined);
  await activateKeepAwakeAsync(tag);
}) satisfies KeepDisplayOn;
