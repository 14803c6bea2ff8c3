/** One freshly seeded desk: broker, back end, virtual devices, phone. A reset puts it away and opens another. */
import { startClock } from './clock.mts';
import { openBroker } from './cloud/broker.mts';
import { Cloud } from './cloud/Cloud.mts';
import { createPartners } from './cloud/credits/partners.mts';
import { seedDevices } from './devices/seeds.mts';
import type { Requests } from './cloud/Requests.mts';
import { LogService } from './cloud/LogService.mts';
import { simulatePhone } from './phone/phone.mts';
import { seedStore } from './cloud/seed.mts';
import type { VirtualDevice } from './types.mts';

export type Simulation = Awaited<ReturnType<typeof startSimulation>>;

export async function startSimulation({ log, takeOverride }: Requests, load: number, print: (line: string) => void) {
  let devices: VirtualDevice[] = [];
  const broker = await openBroker(log, onPublish);
  const clock = startClock();
  const environment = { publish: broker.publish, ...clock };
  devices = seedDevices(environment, load);
  const store = seedStore(devices);
  const phone = simulatePhone({
    log: entry => log.add(entry),
    partners: createPartners(store),
    devices,
    environment,
    takeOverride,
    isRegistered: device => store.isBound(device),
  });

  function onPublish(topic: string, text: string) {
    for (const device of devices) device.receive(topic, text);
    // For a device that is away the cloud answers; late enough for an app that subscribes after asking.
    const [, topicName, mac] = /^(findisonline)(.+)$/.exec(topic) ?? /^()(.+)\/findisonline$/.exec(topic) ?? [];
    const isOnline = () => devices.some(d => d.mac === mac && d.online);
    if (!mac || isOnline()) return;
    const answer = topicName ? `returnisonline${mac}` : `${mac}/returnisonline`;
    clock.runAfter(100, () => isOnline() || broker.publish(answer, JSON.stringify({ MAC: mac, isOnLine: false })));
  }

  return {
    broker,
    clock,
    devices,
    store,
    phone,
    logService: new LogService(devices, clock),
    cloud: new Cloud({ store, clock, publish: broker.publish, print }),
    async close() {
      clock.stop();
      phone.stop();
      await broker.close();
    },
  };
}
