import { expect, test, vi } from 'vitest';

import { FontTransfer } from './devices/clock/theme/FontTransfer';
import { LogExport } from './devices/logs/records/LogExport';
import { BluetoothSetup } from './devices/provisioning/bluetooth/BluetoothSetup';
import { HotspotSetup, iphoneFlow } from './devices/provisioning/hotspot/HotspotSetup';
import { ConnectStep } from './devices/provisioning/touch/ConnectStep';
import { Screen } from './navigation/Screen';
import * as display from './platform/display/keepDisplayOn';
import { http } from './platform/network/http';
import { lan } from './platform/network/lan';
import { pause } from './platform/timers';
import { alerts, answerAlert } from './shell/alerts';
import { globals } from './shell/globals';
import { BleModuleYinXiang } from './shell/links/BleModule';
import { mockBroker } from './testing/mocks';
import { setUpProvisioningTest } from './testing/provisioning';
import { advanceTime } from './testing/time';

class AnyScreen extends Screen {}
const logFilter = { store: 'wenshidu', topic: 'WSD', mac: 'A4', from: 0, to: 99 } as const;

/** Each function starts an operation and returns its screen. Nothing that the operation then waits for responds. */
const operations: Record<string, (mocks: ReturnType<typeof setUpProvisioningTest>) => Promise<Screen>> = {
  async 'adding a device by Touch'({ open }) {
    vi.spyOn(lan, 'getAddress').mockResolvedValue('10.0.0.7');
    vi.spyOn(lan, 'open').mockResolvedValue({
      port: 1,
      send: async () => null,
      async sendBurst(_host, _port, lengths, gap) {
        await pause(lengths.length * gap);
        return null;
      },
      close: () => undefined,
    });
    const { screen } = await open(ConnectStep);
    void screen.start();
    return screen;
  },
  async 'adding a device through its hotspot'({ open, phone }) {
    phone.ssid = 'RavidoriVuzered';
    const { screen } = await open(HotspotSetup, {}, iphoneFlow);
    await advanceTime(1000);
    return screen;
  },
  async 'waiting for a device that was added over Bluetooth'({ open }) {
    mockBroker();
    vi.spyOn(BleModuleYinXiang, 'writeNT').mockResolvedValue();
    const { screen } = await open(BluetoothSetup, { macAddress: 'A4' });
    screen.start();
    globals.LanYaPeiDui = 1;
    await advanceTime(1000);
    return screen;
  },
  async 'exporting a log'({ open }) {
    const { screen } = await open(AnyScreen);
    void new LogExport(screen).loadRows(logFilter, record => record);
    return screen;
  },
  async 'transferring fonts to a clock'({ open }) {
    const { screen } = await open(AnyScreen);
    const fonts = new FontTransfer(screen, undefined as never, 'bin', () => '10.0.0.60');
    fonts.open();
    fonts.confirmDownload(fonts.state.fontList[0]!);
    answerAlert(alerts[0]?.buttons.at(-1));
    return screen;
  },
};

test.each(Object.entries(operations))(
  'the display stays on while the app is %s, until that ends or the screen closes',
  async (_, start) => {
    const locks = new Set<object>();
    vi.spyOn(display, 'keepDisplayOn').mockImplementation(() => {
      const lock = {};
      locks.add(lock);
      return () => void locks.delete(lock);
    });
    const mocks = setUpProvisioningTest();
    mocks.backEnd.answers['/logstores/wenshidu'] = () => new Promise(() => undefined);
    vi.spyOn(http, 'request').mockImplementation(async ({ url, timeout = 1000 }) => {
      // The clock can be reached, but then nothing responds.
      if (url.endsWith('.60/')) return { status: 200, bytes: new Uint8Array(), text: () => '' };
      await pause(timeout);
      throw new Error('timeout');
    });
    for (const isClosed of [false, true]) {
      const screen = await start(mocks);
      await advanceTime(10_000);
      expect(locks.size).toBe(1);
      if (isClosed) screen.unmount();
      else await advanceTime(200_000);
      expect(locks.size).toBe(0);
    }
  },
);
