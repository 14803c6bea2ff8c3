/** The new modules near the phone: for each way of adding one waits, as if its button had been held. */
import { createNewRelay } from '../../devices/seeds.mts';
import type { VirtualDevice } from '../../types.mts';
import type { BluetoothRadio } from '../bluetooth.mts';
import type { HttpServer } from '../http.mts';
import type { simulateLan } from '../lan.mts';
import type { ModuleFirmware, PhoneSurroundings } from '../types.mts';
import { HOTSPOT, type Wifi, type WifiState } from '../wifi.mts';
import { createTouchDecoder } from './touchDecoder.mts';

type SetupMethod = 'touch' | 'hotspot' | 'bluetooth';

export interface NewModuleState {
  /** False: nobody has held the button. */
  waiting: Record<SetupMethod, boolean>;
  /** What a module says in place of its own answer: a text, for Touch the bytes in hex. Empty: nothing at all. */
  odd: Record<'touch' | 'prdt' | 'wificfg', string | null>;
}

/** The end of the first one's MAC. Those that follow keep its last byte, by which Bluetooth names them. */
const firstAddressEnds: Record<SetupMethod, number> = { touch: 0x06a1, hotspot: 0x06a2, bluetooth: 0xf05c };

/** Milliseconds from the credentials to the network, and to the broker. */
const NETWORK_DELAY = 1500;
const BROKER_DELAY = 3000;

/** Modules read JSON strictly here: a password must arrive as it was typed. */
function parseStrictJson(text: string | null): Record<string, unknown> {
  try {
    return Object(JSON.parse(text ?? '')) as Record<string, unknown>;
  } catch {
    return {};
  }
}

export function simulateNewModules(
  surroundings: PhoneSurroundings,
  state: NewModuleState & WifiState & { bluetooth: BluetoothRadio; lan: { address: string } },
  wifi: Wifi,
  lan: ReturnType<typeof simulateLan>,
) {
  const { environment, devices } = surroundings;
  const runAfter = (ms: number, callback: () => void) => environment.runAt(environment.now() + ms, callback);

  /** Gives the one that waits: the same until it is registered, then the next. */
  function createModuleQueue(method: SetupMethod) {
    let count = 0;
    const createModule = () => {
      const device = createNewRelay(
        environment,
        count ? 0x060000 + (count << 8) + (firstAddressEnds[method] & 0xff) : firstAddressEnds[method],
      );
      count++;
      devices.push(device);
      return device;
    };
    let device = createModule();
    return () => (surroundings.isRegistered(device) ? (device = createModule()) : device);
  }
  const getWaitingModule = {
    touch: createModuleQueue('touch'),
    hotspot: createModuleQueue('hotspot'),
    bluetooth: createModuleQueue('bluetooth'),
  };

  const cancelJoining = new Map<VirtualDevice, () => void>();
  /** The module forgets the network that it had and tries this one; tells whether it will get in. */
  function joinNetwork(device: VirtualDevice, ssid: unknown, password: unknown) {
    cancelJoining.get(device)?.();
    if (device.online) device.online = false;
    const isAccepted = wifi.acceptsCredentials(ssid, password);
    if (isAccepted)
      cancelJoining.set(
        device,
        runAfter(BROKER_DELAY, () => (device.online = true)),
      );
    return isAccepted;
  }

  const decode = createTouchDecoder();
  lan.datagramObservers.add((to, length) => {
    if (!state.waiting.touch || to !== '255.255.255.255:7001' || state.band === '5' || state.ssid === HOTSPOT) return;
    const credentials = decode(length);
    if (!credentials) return;
    const device = getWaitingModule.touch();
    if (!joinNetwork(device, credentials.ssid, credentials.password)) return;
    const address = [10, 0, 0, 100 + (devices.indexOf(device) % 150)];
    const usualAnswer = Buffer.from([
      credentials.total,
      ...Buffer.from(device.mac.replaceAll(':', ''), 'hex'),
      ...address,
    ]);
    runAfter(NETWORK_DELAY, () => {
      const answer = state.odd.touch === null ? usualAnswer : Buffer.from(state.odd.touch, 'hex');
      if (credentials.phone === state.lan.address && answer.length && !device.silent)
        lan.deliverDatagram(18_266, address.join('.'), answer);
    });
  });

  const onHotspot: HttpServer = ({ method, url }) => {
    const device = getWaitingModule.hotspot();
    if (device.silent || !state.waiting.hotspot) return;
    if (method !== 'GET' || url.pathname !== '/config') return { status: 404, body: 'Not found' };
    // A "+" is a plus here, not a blank.
    const credentials = parseStrictJson(new URLSearchParams(url.search.replaceAll('+', '%2B')).get('a'));
    const success = joinNetwork(device, credentials['wifi_ssid'], credentials['wifi_password']);
    if (success) runAfter(BROKER_DELAY, () => wifi.removeHotspot());
    return { status: 200, body: JSON.stringify({ success, result: { mac: device.mac } }) };
  };

  const setupFirmware: ModuleFirmware = send => {
    /** The one that told its MAC stays on the link, also when it has been registered meanwhile. */
    let device = getWaitingModule.bluetooth();
    const answer = (method: 'prdt' | 'wificfg', fields: object) => {
      const text = state.odd[method] ?? JSON.stringify({ method, ...fields });
      if (text && !device.silent) send(Buffer.from(text));
    };
    return bytes => {
      const { method, param } = parseStrictJson(bytes.toString());
      if (method === 'prdt') {
        device = getWaitingModule.bluetooth();
        answer(method, { MAC: device.mac, model: ['VR-01'] });
      } else if (method === 'wificfg') {
        const { ssid, password, utc, city } = Object(param) as Record<string, unknown>;
        const hasTexts = [ssid, password, city].every(text => typeof text === 'string');
        const isZoneValid = Number.isInteger(utc) && Number(utc) >= 0 && Number(utc) <= 36;
        const recv = hasTexts && isZoneValid ? state.bluetooth.recv : 0;
        // It answers before it has tried the network: a wrong password is taken too.
        if (recv) joinNetwork(device, ssid, password);
        answer(method, { recv });
      }
    };
  };

  return { onHotspot, setupFirmware };
}
