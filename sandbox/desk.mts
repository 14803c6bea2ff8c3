/** One freshly seeded desk: broker, back end, virtual devices, phone. A reset puts it away and opens another. */
import { startClock } from './clock.mts';
import { openBroker } from './cloud/broker.mts';
import { Cloud } from './cloud/cloud.mts';
import { partnersOf } from './cloud/credits/partners.mts';
import { seedDevices } from './devices/seeds.mts';
import type { Requests } from './cloud/requests.mts';
import { LogService } from './cloud/logService.mts';
import { playPhone } from './phone/phone.mts';
import { seedStore } from './cloud/seed.mts';
import type { VirtualDevice } from './types.mts';

export type Desk = Awaited<ReturnType<typeof openDesk>>;

export async function openDesk({ log, ordered }: Requests, load: number, tell: (line: string) => void) {
  // Starts empty because the broker needs `hear` before any device exists, while the devices need
  // the broker's `publish`. `hear` reads this variable at each message, so it finds the seeded
  // devices after the assignment below.
  let devices: VirtualDevice[] = [];
  const broker = await openBroker(log, hear);
  const clock = startClock();
  const world = { publish: broker.publish, ...clock };
  devices = seedDevices(world, load);
  const store = seedStore(devices);
  const phone = playPhone({
    log: entry => log.add(entry),
    partners: partnersOf(store),
    devices,
    world,
    ordered,
    registered: device => store.holds(device),
  });

  function hear(topic: string, text: string) {
    for (const device of devices) device.hear(topic, text);
    // For a device that is away the cloud answers; late enough for an app that subscribes after asking.
    const [, word, mac] = /^(findisonline)(.+)$/.exec(topic) ?? /^()(.+)\/findisonline$/.exec(topic) ?? [];
    // Looked up anew at each call, because the device can come online during the 100 ms before the
    // answer. An address that no device has counts as away too.
    const isThere = () => devices.some(d => d.mac === mac && d.online);
    if (!mac || isThere()) return;
    // The answer takes the form of the question: `findisonlineX` gets `returnisonlineX`, and
    // `X/findisonline` gets `X/returnisonline`.
    const answer = word ? `returnisonline${mac}` : `${mac}/returnisonline`;
    clock.after(100, () => isThere() || broker.publish(answer, JSON.stringify({ MAC: mac, isOnLine: false })));
  }

  return {
    broker,
    clock,
    devices,
    store,
    phone,
    logService: new LogService(devices, clock),
    cloud: new Cloud({ store, clock, publish: broker.publish, tell }),
    // The broker closes last, because the phone and the delayed answers of `hear` publish through
    // it. The promise resolves after that.
    async close() {
      clock.stop();
      phone.stop();
      await broker.close();
    },
  };
}
