/** What the tests of the speakers' screens share: a radio, a clock in their hands, and a look at the console. */
import { format } from 'node:util';

import { vi } from 'vitest';

import { alerts } from '../shell/alerts';
import type { BleModule } from '../shell/links/ble';
import type { Peripheral } from '../shell/links/bleCentral';
import { speak } from '../shell/i18n';
import { testBluetooth } from './radios';

export function testSpeakers(module: BleModule<Peripheral>) {
  vi.useFakeTimers({ now: 1_700_000_000_000 });
  speak('en');
  const radio = testBluetooth(module);
  const lines: string[] = [];
  for (const level of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation((...words) => void lines.push(format(...words)));
  return {
    radio,
    logged: () => lines.join('\n'),
    /** What was written since the last look. */
    sent: () => radio.written.splice(0).map(([, text]) => text),
    /** The names of all that is still going on. */
    leftovers() {
      const { scanning, links, notifying } = radio;
      const all = {
        scanning,
        links: links.size,
        notifying: notifying.size,
        listeners: radio.listeners(),
        timers: vi.getTimerCount(),
        alerts: alerts.length,
      };
      return Object.entries(all).flatMap(([name, left]) => (left ? name : []));
    },
  };
}
