/** Runs the back end's timers, delays and loops: sends their commands to the devices, and then notifies the app. */
import type { Services } from '../endpoints.mts';
import { runCommand } from './commands.mts';
import { findDueCommand, WEEKLY, type TimerRecord } from './timerRecord.mts';

/** In ms. Longer than a device takes to reply. */
const NOTIFICATION_DELAY = 300;

export function startTimers(services: Services) {
  services.clock.runAtMultiplesOf(60_000, () => {
    for (const record of services.store.timers) runIfDue(services, record);
  });
}

/** Runs a record that was saved in the minute in which it is due. A weekly timer waits for its next weekday instead. */
export function runIfDueNow(services: Services, record: TimerRecord) {
  if (record.type !== WEEKLY) runIfDue(services, record);
}

function runIfDue({ store, clock, publish }: Services, record: TimerRecord) {
  const command = findDueCommand(record, clock.now());
  if (command === undefined) return;
  const device = store.bindings.find(b => b.id === record.userDeviceBusinessId)?.device;
  if (!device) return;
  record.zhiXingWanCheng = '1';
  runCommand(device, command, record.fenLu);
  clock.runAfter(NOTIFICATION_DELAY, () =>
    publish(`returntimerstate${device.mac}`, JSON.stringify({ MAC: device.mac, state: 1 })),
  );
}
