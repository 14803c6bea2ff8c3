/** Simulates new modules that the user can set up: one for each setup method (Touch, hotspot and Bluetooth). */
import { createNewRelay } from '../../devices/seeds.mts';
import type { SimulatedDevice } from '../../types.mts';
import type { BluetoothRadio } from '../bluetooth.mts';
import type { HttpServer } from '../http.mts';
import type { simulateLan } from '../lan.mts';
import type { ModuleFirmware, PhoneContext } from '../types.mts';
import { HOTSPOT_SSID, type Wifi, type WifiState } from '../wifi.mts';
import { createTouchDecoder, type Credentials } from './touchDecoder.mts';

type SetupMethod = 'touch' | 'hotspot' | 'bluetooth';

export interface NewModuleState {
  /** Whether the new module is in setup mode, so that the app finds it. */
  waiting: Record<SetupMethod, boolean>;
  /**
   * Replaces the answers of the new modules. "touch" is the answer to Touch setup as hex digits. "prdt" and "wificfg"
   * are the answers to the Bluetooth requests with these methods. Null stands for the normal answer, and "" for no
   * answer.
   */
  odd: Record<'touch' | 'prdt' | 'wificfg', string | null>;
}

/**
 * The last three bytes of the MAC address of the first new module for each setup method. All later modules for the same
 * setup method have the same last byte, because this byte is part of the Bluetooth name.
 */
const firstMacEndings: Record<SetupMethod, number> = { touch: 0x06a1, hotspot: 0x06a2, bluetooth: 0xf05c };

/** The address to which the app sends the datagrams of Touch setup. */
const TOUCH_DESTINATION = '255.255.255.255:7001';
/** The port of the phone on which the app waits for the module's answer. */
const TOUCH_ANSWER_PORT = 18_266;

/** The time from receiving the credentials until the module is connected to the Wi-Fi, in ms. */
const NETWORK_DELAY = 1500;
/** The time from receiving the credentials until the module is connected to the broker, in ms. */
const BROKER_DELAY = 3000;

/**
 * Parses the credentials that the app sends. Unlike `parseMessage`, accepts only valid JSON, so that tests notice if
 * the app escapes a password incorrectly. Returns an empty object for invalid JSON.
 */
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
   * Returns a function that returns the new module for this setup method. After the user has registered this module,
   * the function returns another new module.
   */
  function createNewModuleGetter(method: SetupMethod) {
    let count = 0;
    const getNextMacEnding = () => {
      const firstEnding = firstMacEndings[method];
      // Later modules keep the last byte of the first one, because it is part of the Bluetooth name.
      return count === 0 ? firstEnding : 0x060000 + (count << 8) + (firstEnding & 0xff);
    };
    const createModule = () => {
      const device = createNewRelay(environment, getNextMacEnding());
      count++;
      devices.push(device);
      return device;
    };
    let newModule = createModule();
    return () => {
      if (context.isRegistered(newModule)) newModule = createModule();
      return newModule;
    };
  }
  const getNewModule = {
    touch: createNewModuleGetter('touch'),
    hotspot: createNewModuleGetter('hotspot'),
    bluetooth: createNewModuleGetter('bluetooth'),
  };

  /** For each module, a function that cancels its planned connection to the broker. */
  const joinCancellers = new Map<SimulatedDevice, () => void>();
  /**
   * Connects the module to the Wi-Fi, and later to the broker. Returns whether the credentials are right. If they are
   * wrong, the module stays offline.
   */
  function joinNetwork(device: SimulatedDevice, ssid: unknown, password: unknown) {
    joinCancellers.get(device)?.();
    // Setting `online` always publishes a message, so only set it if it changes.
    if (device.online) device.online = false;
    if (!wifi.acceptsCredentials(ssid, password)) return false;
    const cancel = runAfter(BROKER_DELAY, () => (device.online = true));
    joinCancellers.set(device, cancel);
    return true;
  }

  const decodeLength = createTouchDecoder();
  lan.datagramObservers.add((to, length) => {
    // New modules can't receive on the 5 GHz band.
    const canModuleReceive = state.band !== '5' && state.ssid !== HOTSPOT_SSID;
    if (!state.waiting.touch || !canModuleReceive || to !== TOUCH_DESTINATION) return;
    const credentials = decodeLength(length);
    if (credentials) joinAndAnswer(credentials);
  });
  /** Connects the module to the network. Then the module sends its MAC and IP address to the phone. */
  function joinAndAnswer(credentials: Credentials) {
    const device = getNewModule.touch();
    if (!joinNetwork(device, credentials.ssid, credentials.password)) return;
    const address = [10, 0, 0, 100 + (devices.indexOf(device) % 150)];
    const usualAnswer = Buffer.from([
      credentials.total,
      ...Buffer.from(device.mac.replaceAll(':', ''), 'hex'),
      ...address,
    ]);
    runAfter(NETWORK_DELAY, () => {
      const answer = state.odd.touch === null ? usualAnswer : Buffer.from(state.odd.touch, 'hex');
      const doesAnswer = answer.length > 0 && !device.silent;
      const isPhoneReached = credentials.phone === state.lan.address;
      if (doesAnswer && isPhoneReached) lan.deliverDatagram(TOUCH_ANSWER_PORT, address.join('.'), answer);
    });
  }

  const handleHotspotRequest: HttpServer = ({ method, url }) => {
    const device = getNewModule.hotspot();
    if (device.silent || !state.waiting.hotspot) return;
    if (method !== 'GET' || url.pathname !== '/config') return { status: 404, body: 'Not found' };
    // `URLSearchParams` would replace each "+" by a space.
    const credentials = parseStrictJson(new URLSearchParams(url.search.replaceAll('+', '%2B')).get('a'));
    const success = joinNetwork(device, credentials['wifi_ssid'], credentials['wifi_password']);
    // The module turns its hotspot off when it is connected to the broker.
    if (success) runAfter(BROKER_DELAY, () => wifi.removeHotspot());
    return { status: 200, body: JSON.stringify({ success, result: { mac: device.mac } }) };
  };

  const bluetoothSetupFirmware: ModuleFirmware = send => {
    /**
     * The module that last reported its MAC address to the app. The next credentials are for this module, even if the
     * user has registered the module in the meantime.
     */
    let device = getNewModule.bluetooth();
    const sendAnswer = (method: 'prdt' | 'wificfg', fields: object) => {
      const text = state.odd[method] ?? JSON.stringify({ method, ...fields });
      if (text && !device.silent) send(Buffer.from(text));
    };
    return bytes => {
      const { method, param } = parseStrictJson(bytes.toString());
      if (method === 'prdt') {
        device = getNewModule.bluetooth();
        sendAnswer(method, { MAC: device.mac, model: ['VR-01'] });
      } else if (method === 'wificfg') {
        const { ssid, password, utc, city } = Object(param) as Record<string, unknown>;
        const hasTexts = [ssid, password, city].every(text => typeof text === 'string');
        // The app sends the position of the timezone in its list.
        const isZoneValid = Number.isInteger(utc) && Number(utc) >= 0 && Number(utc) <= 36;
        const recv = hasTexts && isZoneValid ? state.bluetooth.recv : 0;
        // The module answers before it tries to connect to the Wi-Fi. The answer therefore doesn't depend on whether
        // the password is right.
        if (recv) joinNetwork(device, ssid, password);
        sendAnswer(method, { recv });
      }
    };
  };

  return { handleHotspotRequest, bluetoothSetupFirmware };
}
