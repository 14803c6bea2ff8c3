/** The back end runs the records: it has the device act, and then tells the apps that it did. */
import type { Services } from '../endpoints.mts';
import { runCommand } from './commands.mts';
import { dueCommand, WEEKLY, type TimerRecord } from './record.mts';

/** Longer than a device takes to answer. */
const NOTIFICATION_DELAY = 300;

export function startTimers(services: Services) {
  services.clock.runAtMultiplesOf(60_000, () => {
    for (const record of services.store.timers) runIfDue(services, record);
  });
}

/** For a record that was saved after its minute had begun. A weekly timer waits for its next day. */
export function runIfDueNow(services: Services, record: TimerRecord) {
  if (record.type !== WEEKLY) runIfDue(services, record);
}

function runIfDue({ store, clock, publish }: Services, record: TimerRecord) {
  const command = dueCommand(record, clock.now());
  if (command === undefined) return;
  const device = store.bindings.find(b => b.id === record.userDeviceBusinessId)?.device;
  if (!device) return;
  record.zhiXingWanCheng = '1';
  runCommand(device, command, record.fenLu);
  clock.runAfter(NOTIFICATION_DELAY, () =>
    publish(`returntimerstate${device.mac}`, JSON.stringify({ MAC: device.mac, state: 1 })),
  );
}
