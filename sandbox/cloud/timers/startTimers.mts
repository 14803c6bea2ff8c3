/** Runs the timers, delays and loops of the back end. They send commands to the devices, and then notify the app. */
import type { Services } from '../endpoints.mts';
import { sendCommand } from './commands.mts';
import { findDueCommand, WEEKLY, type TimerRecord } from './timerRecord.mts';

/**
 * The time between the command to the device and the message to the app, in ms. The device replies to the command
 * within this time.
 */
const NOTIFICATION_DELAY = 300;

/** Checks every minute which timers, delays and loops are due. */
export function startTimers(services: Services) {
  services.clock.runAtMultiplesOf(60_000, () => {
    for (const record of services.store.timers) runIfDue(services, record);
  });
}

/**
 * Call this after a timer, delay or loop was saved. If it is due in the current minute, it must run now, because
 * `startTimers` has already done its check for this minute. Weekly timers are an exception: they never run immediately
 * after they were saved.
 */
export function runIfDueNow(services: Services, record: TimerRecord) {
  if (record.type !== WEEKLY) runIfDue(services, record);
}

/** Sends the command of a timer, delay or loop if it is due in the current minute. */
function runIfDue({ store, clock, publish }: Services, record: TimerRecord) {
  const command = findDueCommand(record, clock.now());
  if (command === undefined) return;
  const device = store.bindings.find(b => b.id === record.userDeviceBusinessId)?.device;
  if (!device) return;
  record.zhiXingWanCheng = '1';
  sendCommand(device, command, record.fenLu);
  clock.runAfter(NOTIFICATION_DELAY, () =>
    publish(`returntimerstate${device.mac}`, JSON.stringify({ MAC: device.mac, state: 1 })),
  );
}
