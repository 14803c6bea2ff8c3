/** The seeded devices without a broker, for their tests: time is moved by hand, and all that they say is noted. */
import { afterEach, beforeEach, vi } from 'vitest';

import { startClock } from '../clock.mts';
import type { VirtualDevice } from '../types.mts';
import { seedDevices } from './seeds.mts';

interface Said {
  topic: string;
  text: string;
  retain?: boolean;
  at: number;
}
type Report = Record<string, never> & { param: unknown[] };

const topicOf = ({ mac }: VirtualDevice, word: string) => (word.startsWith('/') ? mac + word : word + mac);

/** Called once at the top of a test file: each test begins with a fresh desk. */
export function testDevices() {
  const desk = {
    said: [] as Said[],
    devices: [] as VirtualDevice[],
    clock: undefined as unknown as ReturnType<typeof startClock>,
    open(load = 0) {
      desk.clock = startClock();
      const publish = (topic: string, text: string, retain?: boolean) =>
        desk.said.push({ topic, text, retain, at: Date.now() });
      desk.devices = seedDevices({ publish, ...desk.clock }, load);
      desk.said = [];
    },
    find: (name: string) => desk.devices.find(d => d.record.nickName === name)!,
    /** What the device reported on the topic of that word, without its own address. */
    reports: (device: VirtualDevice, word: string) =>
      desk.said
        .filter(({ topic }) => topic === topicOf(device, word))
        .map(({ text }) => {
          const report = JSON.parse(text) as Record<string, unknown>;
          if (report['MAC'] === device.mac) delete report['MAC'];
          return report as Report;
        }),
    /** Lets the device hear a text on the topic of that word, and waits for its answer. */
    tell: (device: VirtualDevice, word: string, text: string) => {
      device.hear(topicOf(device, word), text.replaceAll('<mac>', device.mac));
      vi.advanceTimersByTime(200);
    },
  };
  beforeEach(() => {
    vi.useFakeTimers();
    desk.open();
  });
  afterEach(() => void vi.useRealTimers());
  return desk;
}
