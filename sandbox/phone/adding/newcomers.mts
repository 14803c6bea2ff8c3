/** The new modules near the phone: for each way of adding one waits, as if its button had been held. */
import { newRelay } from '../../devices/seeds.mts';
import type { VirtualDevice } from '../../types.mts';
import type { Radio } from '../bluetooth.mts';
import type { Server } from '../http.mts';
import type { playLan } from '../lan.mts';
import type { Firmware, Surface } from '../types.mts';
import { HOTSPOT, type Wifi, type WifiState } from '../wifi.mts';
import { touchDecoder } from './touchDecoder.mts';

type Way = 'touch' | 'hotspot' | 'bluetooth';

export interface NewcomerState {
  /** False: nobody has held the button. */
  waiting: Record<Way, boolean>;
  /** What a module says in place of its own answer: a text, for Touch the bytes in hex. Empty: nothing at all. */
  odd: Record<'touch' | 'prdt' | 'wificfg', string | null>;
}

/** The end of the first one's MAC. Those that follow keep its last byte, by which Bluetooth names them. */
const first: Record<Way, number> = { touch: 0x06a1, hotspot: 0x06a2, bluetooth: 0xf05c };

/** Milliseconds from the credentials to the network, and to the broker. */
const ON_NETWORK = 1500;
const ON_BROKER = 3000;

/** Modules read JSON strictly here: a password must arrive as it was typed. */
function parse(text: string | null): Record<string, unknown> {
  try {
    return Object(JSON.parse(text ?? '')) as Record<string, unknown>;
  } catch {
    return {};
  }
}

export function playNewcomers(
  desk: Surface,
  state: NewcomerState & WifiState & { bluetooth: Radio; lan: { address: string } },
  wifi: Wifi,
  lan: ReturnType<typeof playLan>,
) {
  const { world, devices } = desk;
  const later = (ms: number, act: () => void) => world.at(world.now() + ms, act);

  /** Gives the one that waits: the same until it is registered, then the next. */
  function queue(way: Way) {
    let count = 0;
    const unpack = () => {
      const device = newRelay(world, count ? 0x060000 + (count << 8) + (first[way] & 0xff) : first[way]);
      count++;
      devices.push(device);
      return device;
    };
    let device = unpack();
    return () => (desk.registered(device) ? (device = unpack()) : device);
  }
  const next = { touch: queue('touch'), hotspot: queue('hotspot'), bluetooth: queue('bluetooth') };

  const joining = new Map<VirtualDevice, () => void>();
  /** The module forgets the network that it had and tries this one; tells whether it will get in. */
  function setUp(device: VirtualDevice, ssid: unknown, password: unknown) {
    joining.get(device)?.();
    if (device.online) device.online = false;
    const admitted = wifi.admits(ssid, password);
    if (admitted)
      joining.set(
        device,
        later(ON_BROKER, () => (device.online = true)),
      );
    return admitted;
  }

  const decode = touchDecoder();
  lan.overhearing.add((to, length) => {
    if (!state.waiting.touch || to !== '255.255.255.255:7001' || state.band === '5' || state.ssid === HOTSPOT) return;
    const heard = decode(length);
    if (!heard) return;
    const device = next.touch();
    if (!setUp(device, heard.ssid, heard.password)) return;
    const address = [10, 0, 0, 100 + (devices.indexOf(device) % 150)];
    const own = Buffer.from([heard.total, ...Buffer.from(device.mac.replaceAll(':', ''), 'hex'), ...address]);
    later(ON_NETWORK, () => {
      const answer = state.odd.touch === null ? own : Buffer.from(state.odd.touch, 'hex');
      if (heard.phone === state.lan.address && answer.length && !device.silent)
        lan.deliver(18_266, address.join('.'), answer);
    });
  });

  const onHotspot: Server = ({ method, url }) => {
    const device = next.hotspot();
    if (device.silent || !state.waiting.hotspot) return;
    if (method !== 'GET' || url.pathname !== '/config') return { status: 404, body: 'Not found' };
    // A "+" is a plus here, not a blank.
    const given = parse(new URLSearchParams(url.search.replaceAll('+', '%2B')).get('a'));
    const success = setUp(device, given['wifi_ssid'], given['wifi_password']);
    if (success) later(ON_BROKER, () => wifi.hotspotGoes());
    return { status: 200, body: JSON.stringify({ success, result: { mac: device.mac } }) };
  };

  const overBluetooth: Firmware = say => {
    /** The one that told its MAC stays on the link, also when it has been registered meanwhile. */
    let device = next.bluetooth();
    const answer = (method: 'prdt' | 'wificfg', fields: object) => {
      const text = state.odd[method] ?? JSON.stringify({ method, ...fields });
      if (text && !device.silent) say(Buffer.from(text));
    };
    return bytes => {
      const { method, param } = parse(bytes.toString());
      if (method === 'prdt') {
        device = next.bluetooth();
        answer(method, { MAC: device.mac, model: ['VR-01'] });
      } else if (method === 'wificfg') {
        const { ssid, password, utc, city } = Object(param) as Record<string, unknown>;
        const texts = [ssid, password, city].every(text => typeof text === 'string');
        const zone = Number.isInteger(utc) && Number(utc) >= 0 && Number(utc) <= 36;
        const recv = texts && zone ? state.bluetooth.recv : 0;
        // It answers before it has tried the network: a wrong password is taken too.
        if (recv) setUp(device, ssid, password);
        answer(method, { recv });
      }
    };
  };

  return { onHotspot, overBluetooth };
}
