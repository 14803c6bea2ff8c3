/** Everything that the sandbox simulates: the broker, the back end, the devices and the phone. */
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
  loadRelayCount: number,
  print: (line: string) => void,
) {
  let devices: SimulatedDevice[] = [];
  const broker = await startBroker(log, handlePublish);
  const clock = startClock();
  const environment = { publish: broker.publish, ...clock };
  devices = seedDevices(environment, loadRelayCount);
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

  /** Handles the query whether a device is online. An offline device can't reply, so the back end sends the reply. */
  function replyForOfflineDevice(topic: string) {
    const [, mac] = /^findisonline(.+)$/.exec(topic) ?? /^(.+)\/findisonline$/.exec(topic) ?? [];
    const isOnline = () => devices.some(d => d.mac === mac && d.online);
    if (!mac || isOnline()) return;
    const replyTopic = topic.replace('findisonline', 'returnisonline');
    // Wait before sending the reply, because some screens send the query before they subscribe to the topic of the
    // reply.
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
