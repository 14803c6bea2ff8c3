/** Sets up tests of the simulated devices. There is no broker: published messages are only recorded. Time is mocked. */
import { afterEach, beforeEach, vi } from 'vitest';

import { startClock } from '../clock.mts';
import type { SimulatedDevice } from '../types.mts';
import { seedDevices } from './seeds.mts';

interface PublishedMessage {
  topic: string;
  text: string;
  retain?: boolean;
  time: number;
}
type Report = Record<string, never> & { param: unknown[] };

const createTopic = ({ mac }: SimulatedDevice, topicName: string) =>
  topicName.startsWith('/') ? mac + topicName : topicName + mac;

/** Call this once at the top of a test file. Each test then starts with new devices. */
export function setUpDeviceTests() {
  const simulation = {
    published: [] as PublishedMessage[],
    devices: [] as SimulatedDevice[],
    clock: undefined as unknown as ReturnType<typeof startClock>,
    reset(loadRelayCount = 0) {
      simulation.clock = startClock();
      const publish = (topic: string, text: string, retain?: boolean) =>
        simulation.published.push({ topic, text, retain, time: Date.now() });
      simulation.devices = seedDevices({ publish, ...simulation.clock }, loadRelayCount);
      simulation.published = [];
    },
    findDevice: (name: string) => simulation.devices.find(d => d.record.nickName === name)!,
    /** The reports that the device has published under this topic name, without its `MAC`. */
    getReports: (device: SimulatedDevice, topicName: string) =>
      simulation.published
        .filter(({ topic }) => topic === createTopic(device, topicName))
        .map(({ text }) => {
          const report = JSON.parse(text) as Record<string, unknown>;
          if (report['MAC'] === device.mac) delete report['MAC'];
          return report as Report;
        }),
    /**
     * Sends a message to the device and waits for the reply. `<mac>` in the text stands for the device's MAC address.
     */
    send: (device: SimulatedDevice, topicName: string, text: string) => {
      device.receive(createTopic(device, topicName), text.replaceAll('<mac>', device.mac));
      vi.advanceTimersByTime(200);
    },
  };
  beforeEach(() => {
    // Start at a full minute, because some devices start their schedules at full minutes.
    vi.useFakeTimers({ now: Math.floor(Date.now() / 60_000) * 60_000 });
    simulation.reset();
  });
  afterEach(() => void vi.useRealTimers());
  return simulation;
}
