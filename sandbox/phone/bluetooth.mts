/** The phone's Bluetooth radio: scans, links, and what goes over them. */
import { setTimeout as wait } from 'node:timers/promises';

import type { BleState, PermissionAnswer } from '../../src/platform/phoneWire.ts';
import { speakers, type SpeakerQuirks } from './speakers/speakers.mts';
import { characteristics, NEWCOMER, surroundings, type Module } from './surroundings.mts';
import type { Answers, Firmware, Surface, Tell } from './types.mts';

export interface Radio {
  state: BleState;
  /** Whether connecting succeeds, never comes to an end, or fails. */
  connect: 'works' | 'hangs' | 'fails';
  /** What a module answers that is given a Wi-Fi network: 1 takes it, 0 refuses it. */
  recv: 0 | 1;
}

interface Link {
  mtu: number;
  discovered: boolean;
  notifies: boolean;
  /** The app has heard it, and knows whom it is linked to. */
  isHeard: boolean;
}

const long = (short: string) => `0000${short}-0000-1000-8000-00805f9b34fb`;
const short = (uuid: string) => /^0000(.{4})-0000-1000-8000-00805f9b34fb$/i.exec(uuid)?.[1]!.toLowerCase() ?? uuid;
const FOREVER = 2 ** 31 - 1;

export function playBluetooth(
  { log, devices }: Surface,
  state: {
    bluetooth: Radio;
    permissions: { bluetooth: PermissionAnswer };
    scan: string[];
    speakers: SpeakerQuirks;
    waiting: { bluetooth: boolean };
  },
  newcomer: Firmware,
) {
  /** Each app on the phone has links of its own, by the module's id. */
  const apps = new Map<Tell, Map<string, Link>>();
  const scanning = new Set<Tell>();

  /** What each module said last; reading it gives that. */
  const said = new Map<string, Buffer>();
  const modules = [...surroundings(devices, newcomer), ...speakers(() => state.speakers)].map(module =>
    Object.assign(module, {
      hear: module.firmware(bytes => {
        said.set(module.id, bytes);
        for (const [tell, links] of apps) {
          const link = links.get(module.id);
          if (!link?.notifies) continue;
          tell('ble.value', value(module, bytes));
          if (!link.isHeard) note('heard', module.id);
          link.isHeard = true;
        }
      }),
    }),
  );
  const find = (name: string) => modules.find(module => (module.name ?? module.id) === name);

  const value = (module: Module, bytes: Buffer) => ({
    id: module.id,
    service: long(module.service!),
    characteristic: long(characteristics(module).notifies!),
    value: bytes.toString('base64'),
  });
  const note = (op: string, id?: string, characteristic?: string, bytes?: Buffer) =>
    log({
      kind: 'bluetooth',
      device: modules.find(module => module.id === id)?.name ?? id ?? null,
      op,
      characteristic: characteristic ? short(characteristic) : null,
      hex: bytes?.toString('hex') ?? null,
    });

  function open(tell: Tell) {
    const links = new Map<string, Link>();
    const connecting = new Map<string, AbortController>();
    let scan: NodeJS.Timeout | undefined;
    apps.set(tell, links);

    const ready = () => {
      if (state.permissions.bluetooth !== 'granted') throw new Error('Bluetooth is not permitted');
      if (state.bluetooth.state !== 'PoweredOn') throw new Error(`Bluetooth is not ready: ${state.bluetooth.state}`);
    };
    const linked = (id: string) => {
      const link = links.get(id);
      if (!link) throw new Error(`Device ${id} is not connected`);
      return link;
    };
    const reach = (id: string, service: string, characteristic: string, use: 'written' | 'notifies') => {
      const link = linked(id);
      const module = modules.find(one => one.id === id)!;
      const known = link.discovered && module.service === short(service);
      if (!known || characteristics(module)[use] !== short(characteristic))
        throw new Error(`Characteristic ${characteristic} of ${id} was not found`);
      return { link, module };
    };

    const answers: Answers<'ble'> = {
      'ble.state': () => state.bluetooth.state,
      'ble.scan': () => {
        note('scan');
        ready();
        clearInterval(scan);
        scanning.add(tell);
        let sightings = 0;
        scan = setInterval(() => {
          // A linked module does not advertise.
          const module = find(state.scan[sightings++ % state.scan.length] ?? '');
          if (!module || links.has(module.id) || state.bluetooth.state !== 'PoweredOn') return;
          const { id, name } = module;
          if (name === NEWCOMER && !state.waiting.bluetooth) return;
          tell('ble.seen', { id, name, localName: name, rssi: module.rssi + Math.round(3 * Math.sin(sightings)) });
        }, 100).unref();
        return null;
      },
      'ble.stopScan': () => {
        if (scan) note('stopScan');
        clearInterval(scan);
        scan = undefined;
        scanning.delete(tell);
        return null;
      },
      'ble.connect': async ({ id, mtu = 23, timeout = FOREVER }) => {
        note('connect', id);
        ready();
        if (links.has(id)) return { mtu: linked(id).mtu };
        const works = state.bluetooth.connect === 'works' && state.scan.some(name => find(name)?.id === id);
        const soon = works || state.bluetooth.connect === 'fails';
        connecting.get(id)?.abort();
        const call = new AbortController();
        connecting.set(id, call);
        await wait(soon ? 250 : timeout, null, { signal: call.signal, ref: false }).catch(() => {
          throw new Error(`Connecting to ${id} was called off`);
        });
        ready();
        if (!works) throw new Error(`Connecting to ${id} ${soon ? 'failed' : 'timed out'}`);
        const module = modules.find(one => one.id === id)!;
        const link = { mtu: Math.min(mtu, module.mtu ?? 512), discovered: false, notifies: false, isHeard: false };
        links.set(id, link);
        module.linked?.();
        return { mtu: link.mtu };
      },
      'ble.disconnect': ({ id }) => {
        note('disconnect', id);
        connecting.get(id)?.abort();
        if (links.delete(id)) tell('ble.disconnected', { id });
        return null;
      },
      'ble.isConnected': ({ id }) => links.has(id),
      'ble.discover': async ({ id }) => {
        note('discover', id);
        await wait(100);
        linked(id).discovered = true;
        const module = modules.find(one => one.id === id)!;
        return Object.entries(characteristics(module)).map(([use, uuid]) => ({
          service: long(module.service!),
          uuid: long(uuid),
          isReadable: use === 'written',
          isWritableWithResponse: use === 'written',
          isWritableWithoutResponse: use === 'written',
          isNotifiable: use === 'notifies',
        }));
      },
      'ble.read': ({ id, service, characteristic }) => {
        reach(id, service, characteristic, 'written');
        const bytes = said.get(id) ?? Buffer.alloc(0);
        note('read', id, characteristic, bytes);
        return bytes.toString('base64');
      },
      'ble.write': async ({ id, service, characteristic, value: text, response }) => {
        const bytes = Buffer.from(text, 'base64');
        const { link, module } = reach(id, service, characteristic, 'written');
        if (bytes.length > link.mtu - 3)
          throw new Error(`${bytes.length} bytes are too many for an MTU of ${link.mtu}`);
        note(response ? 'write' : 'writeWithoutResponse', id, characteristic, bytes);
        await wait(20);
        linked(id);
        // An answer never overtakes the confirmation of the write that asked for it.
        setTimeout(module.hear, 30, bytes).unref();
        return null;
      },
      'ble.notify': ({ id, service, characteristic, on }) => {
        reach(id, service, characteristic, 'notifies').link.notifies = on;
        note(on ? 'notify' : 'stopNotify', id, characteristic);
        return null;
      },
    };

    return {
      answers,
      close() {
        clearInterval(scan);
        for (const call of connecting.values()) call.abort();
        apps.delete(tell);
        scanning.delete(tell);
      },
    };
  }

  return {
    open,
    look: () => ({ scanning: scanning.size > 0, links: [...apps.values()].flatMap(links => [...links.keys()]) }),
    /** Ends links from outside: of one module by its name, or all. */
    lose(which: string | true, error: string) {
      for (const [tell, links] of apps)
        for (const { id, name } of modules)
          if ((which === true || which === name || which === id) && links.delete(id))
            tell('ble.disconnected', { id, error });
    },
  };
}
