/**
 * New modules that the user can add: one for each setup method (Touch, hotspot and Bluetooth), already in setup mode.
 */
import { createNewRelay } from '../../devices/seeds.mts';
import type { SimulatedDevice } from '../../types.mts';
import type { BluetoothRadio } from '../bluetooth.mts';
import type { HttpServer } from '../http.mts';
import type { simulateLan } from '../lan.mts';
import type { ModuleFirmware, PhoneContext } from '../types.mts';
import { HOTSPOT_SSID, type Wifi, type WifiState } from '../wifi.mts';
import { createTouchDecoder } from './touchDecoder.mts';

type SetupMethod = 'touch' | 'hotspot' | 'bluetooth';

export interface NewModuleState {
  /** Whether the module is in setup mode. If not, the app doesn't find it. */
  waiting: Record<SetupMethod, boolean>;
  /**
   * Replaces a module's answer: a text, or for Touch the bytes in hex. "" sends no answer, null sends the usual one.
   */
  odd: Record<'touch' | 'prdt' | 'wificfg', string | null>;
}

/**
 * The last three bytes of the first module's MAC address. The next modules have the same last byte, because it is part
 * of their Bluetooth name.
 */
const firstMacEndings: Record<SetupMethod, number> = { touch: 0x06a1, hotspot: 0x06a2, bluetooth: 0xf05c };

/** Ms from receiving the credentials until the module has joined the Wi-Fi, and until it is connected to the broker. */
const NETWORK_DELAY = 1500;
const BROKER_DELAY = 3000;

/** Credentials must be valid JSON, so that tests notice a password that isn't escaped correctly. */
function parseStrictJson(text: string | null): Record<string, unknown> {
  try {
    return Object(JSON.parse(text ?? '')) as Record<string, unknown>;
  } catch {
    return {};
  }
}

export function simulateNewModules(
  context: PhoneContext,
  state: NewModuleState & WifiState & { bluetooth: BluetoothRadio; lan: { address: string } },
  wifi: Wifi,
  lan: ReturnType<typeof simulateLan>,
) {
  const { environment, devices } = context;
  const runAfter = (ms: number, callback: () => void) => environment.runAt(environment.now() + ms, callback);

  /**
   * Returns a function that returns the waiting module. After that module was registered, the function creates a new
   * one.
   */
  function createModuleQueue(method: SetupMethod) {
    let count = 0;
    const getNextMacEnding = () => {
      const firstEnding = firstMacEndings[method];
      return count === 0 ? firstEnding : 0x060000 + (count << 8) + (firstEnding & 0xff);
    };
    const createModule = () => {
      const device = createNewRelay(environment, getNextMacEnding());
      count++;
      devices.push(device);
      return device;
    };
    let waitingModule = createModule();
    return () => {
      if (context.isRegistered(waitingModule)) waitingModule = createModule();
      return waitingModule;
    };
  }
  const getWaitingModule = {
    touch: createModuleQueue('touch'),
    hotspot: createModuleQueue('hotspot'),
    bluetooth: createModuleQueue('bluetooth'),
  };

  const cancelJoining = new Map<SimulatedDevice, () => void>();
  /** Takes the module offline, and online again later if the Wi-Fi credentials are right. Returns whether they are. */
  function joinNetwork(device: SimulatedDevice, ssid: unknown, password: unknown) {
    cancelJoining.get(device)?.();
    if (device.online) device.online = false;
    if (!wifi.acceptsCredentials(ssid, password)) return false;
    const cancel = runAfter(BROKER_DELAY, () => (device.online = true));
    cancelJoining.set(device, cancel);
    return true;
  }

  const decodeLength = createTouchDecoder();
  lan.datagramObservers.add((to, length) => {
    const isOnHomeNetwork = state.band !== '5' && state.ssid !== HOTSPOT_SSID;
    if (!state.waiting.touch || !isOnHomeNetwork || to !== '255.255.255.255:7001') return;
    const credentials = decodeLength(length);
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

  const handleHotspotRequest: HttpServer = ({ method, url }) => {
    const device = getWaitingModule.hotspot();
    if (device.silent || !state.waiting.hotspot) return;
    if (method !== 'GET' || url.pathname !== '/config') return { status: 404, body: 'Not found' };
    // Keep each "+": `URLSearchParams` would turn it into a space.
    const credentials = parseStrictJson(new URLSearchParams(url.search.replaceAll('+', '%2B')).get('a'));
    const success = joinNetwork(device, credentials['wifi_ssid'], credentials['wifi_password']);
    if (success) runAfter(BROKER_DELAY, () => wifi.removeHotspot());
    return { status: 200, body: JSON.stringify({ success, result: { mac: device.mac } }) };
  };

  const bluetoothSetupFirmware: ModuleFirmware = send => {
    /**
     * The module that last reported its MAC address. It gets the credentials, even if it was registered in the
     * meantime.
     */
    let device = getWaitingModule.bluetooth();
    const sendAnswer = (method: 'prdt' | 'wificfg', fields: object) => {
      const text = state.odd[method] ?? JSON.stringify({ method, ...fields });
      if (text && !device.silent) send(Buffer.from(text));
    };
    return bytes => {
      const { method, param } = parseStrictJson(bytes.toString());
      if (method === 'prdt') {
        device = getWaitingModule.bluetooth();
        sendAnswer(method, { MAC: device.mac, model: ['VR-01'] });
      } else if (method === 'wificfg') {
        const { ssid, password, utc, city } = Object(param) as Record<string, unknown>;
        const hasTexts = [ssid, password, city].every(text => typeof text === 'string');
        const isZoneValid = Number.isInteger(utc) && Number(utc) >= 0 && Number(utc) <= 36;
        const recv = hasTexts && isZoneValid ? state.bluetooth.recv : 0;
        // The module answers before it tries to join the Wi-Fi, so it also accepts a wrong password.
        if (recv) joinNetwork(device, ssid, password);
        sendAnswer(method, { recv });
      }
    };
  };

  return { handleHotspotRequest, bluetoothSetupFirmware };
}
