/** The back end runs the records: it has the device act, and then tells the apps that it did. */
import type { Services } from '../call.mts';
import { carryOut } from './commands.mts';
import { dueCommand, WEEKLY, type TimerRecord } from './record.mts';

/** Longer than a device takes to answer. */
const TOLD_AFTER = 300;

export function runRecords(services: Services) {
  services.clock.atEvery(60_000, () => {
    for (const record of services.store.timers) run(services, record);
  });
}

/** For a record that was saved after its minute had begun. A weekly timer waits for its next day. */
export function catchUp(services: Services, record: TimerRecord) {
  if (record.type !== WEEKLY) run(services, record);
}

function run({ store, clock, publish }: Services, record: TimerRecord) {
  const command = dueCommand(record, clock.now());
  if (command === undefined) return;
  const device = store.bindings.find(b => b.id === record.userDeviceBusinessId)?.device;
  if (!device) return;
  record.zhiXingWanCheng = '1';
  carryOut(device, command, record.fenLu);
  clock.after(TOLD_AFTER, () =>
    publish(`returntimerstate${device.mac}`, JSON.stringify({ MAC: device.mac, state: 1 })),
  );
}
