/** The seeded devices without a broker, for their tests: time is moved by hand, and all that they say is noted. */
import { afterEach, beforeEach, vi } from 'vitest';

import { startClock } from '../clock.mts';
import type { VirtualDevice } from '../types.mts';
import { seedDevices } from './seeds.mts';

interface PublishedMessage {
  topic: string;
  text: string;
  retain?: boolean;
  at: number;
}
type Report = Record<string, never> & { param: unknown[] };

const createTopic = ({ mac }: VirtualDevice, topicName: string) =>
  topicName.startsWith('/') ? mac + topicName : topicName + mac;

/** Called once at the top of a test file: each test begins with a fresh desk. */
export function setUpDeviceTests() {
  const simulation = {
    published: [] as PublishedMessage[],
    devices: [] as VirtualDevice[],
    clock: undefined as unknown as ReturnType<typeof startClock>,
    open(load = 0) {
      simulation.clock = startClock();
      const publish = (topic: string, text: string, retain?: boolean) =>
        simulation.published.push({ topic, text, retain, at: Date.now() });
      simulation.devices = seedDevices({ publish, ...simulation.clock }, load);
      simulation.published = [];
    },
    find: (name: string) => simulation.devices.find(d => d.record.nickName === name)!,
    /** What the device reported on the topic of that word, without its own address. */
    reports: (device: VirtualDevice, topicName: string) =>
      simulation.published
        .filter(({ topic }) => topic === createTopic(device, topicName))
        .map(({ text }) => {
          const report = JSON.parse(text) as Record<string, unknown>;
          if (report['MAC'] === device.mac) delete report['MAC'];
          return report as Report;
        }),
    /** Lets the device hear a text on the topic of that word, and waits for its answer. */
    send: (device: VirtualDevice, topicName: string, text: string) => {
      device.receive(createTopic(device, topicName), text.replaceAll('<mac>', device.mac));
      vi.advanceTimersByTime(200);
    },
  };
  beforeEach(() => {
    vi.useFakeTimers();
    simulation.open();
  });
  afterEach(() => void vi.useRealTimers());
  return simulation;
}
