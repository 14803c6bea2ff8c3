/** Everything that the sandbox simulates: broker, back end, devices and phone. A reset replaces it with a new one. */
import { startClock } from './clock.mts';
import { startBroker } from './cloud/broker.mts';
import { BackEnd } from './cloud/BackEnd.mts';
import { createPartnerCallbacks } from './cloud/credits/partnerCallbacks.mts';
import { seedDevices } from './devices/seeds.mts';
import type { RequestInterceptor } from './cloud/RequestInterceptor.mts';
import { LogService } from './cloud/LogService.mts';
import { simulatePhone } from './phone/phone.mts';
import { seedStore } from './cloud/seed.mts';
import type { SimulatedDevice } from './types.mts';

export type Simulation = Awaited<ReturnType<typeof startSimulation>>;

export async function startSimulation(
  { log, takeOverride }: RequestInterceptor,
  load: number,
  print: (line: string) => void,
) {
  let devices: SimulatedDevice[] = [];
  const broker = await startBroker(log, handlePublish);
  const clock = startClock();
  const environment = { publish: broker.publish, ...clock };
  devices = seedDevices(environment, load);
  const store = seedStore(devices);
  const phone = simulatePhone({
    log: entry => log.add(entry),
    partners: createPartnerCallbacks(store),
    devices,
    environment,
    takeOverride,
    isRegistered: device => store.isInAnyAccount(device),
  });

  function handlePublish(topic: string, text: string) {
    for (const device of devices) device.receive(topic, text);
    replyForOfflineDevice(topic);
  }

  /** An offline device can't answer the query whether it is online, so the back end replies for it. */
  function replyForOfflineDevice(topic: string) {
    const [, mac] = /^findisonline(.+)$/.exec(topic) ?? /^(.+)\/findisonline$/.exec(topic) ?? [];
    const isOnline = () => devices.some(d => d.mac === mac && d.online);
    if (!mac || isOnline()) return;
    const replyTopic = topic.replace('findisonline', 'returnisonline');
    // Some screens only subscribe to the reply after they have sent the query.
    clock.runAfter(100, () => {
      if (!isOnline()) broker.publish(replyTopic, JSON.stringify({ MAC: mac, isOnLine: false }));
    });
  }

  return {
    broker,
    clock,
    devices,
    store,
    phone,
    logService: new LogService(devices, clock),
    backEnd: new BackEnd({ store, clock, publish: broker.publish, print }),
    async close() {
      clock.stop();
      phone.stop();
      await broker.close();
    },
  };
}
