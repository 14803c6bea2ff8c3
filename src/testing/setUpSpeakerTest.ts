/** Setup for the tests of Bluetooth speakers: fake timers, a mocked radio, and a record of the console's output. */
import { format } from 'node:util';

import { vi } from 'vitest';

import { alerts } from '../shell/alerts';
import type { BleModule } from '../shell/links/BleModule';
import type { Peripheral } from '../shell/links/BleCentral';
import { setLanguage } from '../shell/i18n';
import { mockBluetooth } from './radios';

export function setUpSpeakerTest(module: BleModule<Peripheral>) {
  vi.useFakeTimers({ now: 1_700_000_000_000 });
  setLanguage('en');
  const radio = mockBluetooth(module);
  const loggedLines: string[] = [];
  for (const level of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation((...args) => void loggedLines.push(format(...args)));
  return {
    radio,
    loggedText: () => loggedLines.join('\n'),
    /** Returns the texts that were sent since the last call. */
    takeSentTexts: () => radio.writes.splice(0).map(([, text]) => text),
    /** Returns the names of everything that a closed screen should have stopped, but that is still active. */
    findLeftovers() {
      const { scanning, links, notifyingIds } = radio;
      const counts = {
        scanning,
        links: links.size,
        notifying: notifyingIds.size,
        listeners: radio.listeners(),
        timers: vi.getTimerCount(),
        alerts: alerts.length,
      };
      return Object.entries(counts).flatMap(([name, count]) => (count ? name : []));
    },
  };
}
