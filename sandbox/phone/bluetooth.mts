/** The phone's Bluetooth radio: scans, links, and what goes over them. */
import { setTimeout as wait } from 'node:timers/promises';

import type { BleState, PermissionAnswer } from '../../src/platform/phoneWire.ts';
import { createSpeakers, type SpeakerQuirks } from './speakers/speakers.mts';
import { characteristics, NEW_MODULE_NAME, createModules, type BluetoothModule } from './surroundings.mts';
import type { Answers, ModuleFirmware, PhoneSurroundings, SendEvent } from './types.mts';

export interface BluetoothRadio {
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

const toLongUuid = (short: string) => `0000${short}-0000-1000-8000-00805f9b34fb`;
const toShortUuid = (uuid: string) =>
  /^0000(.{4})-0000-1000-8000-00805f9b34fb$/i.exec(uuid)?.[1]!.toLowerCase() ?? uuid;
const FOREVER = 2 ** 31 - 1;

export function simulateBluetooth(
  { log, devices }: PhoneSurroundings,
  state: {
    bluetooth: BluetoothRadio;
    permissions: { bluetooth: PermissionAnswer };
    scan: string[];
    speakers: SpeakerQuirks;
    waiting: { bluetooth: boolean };
  },
  newModuleFirmware: ModuleFirmware,
) {
  /** Each app on the phone has links of its own, by the module's id. */
  const apps = new Map<SendEvent, Map<string, Link>>();
  const scanningTabs = new Set<SendEvent>();

  /** What each module said last; reading it gives that. */
  const lastNotifications = new Map<string, Buffer>();
  const modules = [...createModules(devices, newModuleFirmware), ...createSpeakers(() => state.speakers)].map(module =>
    Object.assign(module, {
      receive: module.firmware(bytes => {
        lastNotifications.set(module.id, bytes);
        for (const [sendEvent, links] of apps) {
          const link = links.get(module.id);
          if (!link?.notifies) continue;
          sendEvent('ble.value', createValueEvent(module, bytes));
          if (!link.isHeard) logOperation('heard', module.id);
          link.isHeard = true;
        }
      }),
    }),
  );
  const findModule = (name: string) => modules.find(module => (module.name ?? module.id) === name);

  const createValueEvent = (module: BluetoothModule, bytes: Buffer) => ({
    id: module.id,
    service: toLongUuid(module.service!),
    characteristic: toLongUuid(characteristics(module).notifies!),
    value: bytes.toString('base64'),
  });
  const logOperation = (op: string, id?: string, characteristic?: string, bytes?: Buffer) =>
    log({
      kind: 'bluetooth',
      device: modules.find(module => module.id === id)?.name ?? id ?? null,
      op,
      characteristic: characteristic ? toShortUuid(characteristic) : null,
      hex: bytes?.toString('hex') ?? null,
    });

  function openTab(sendEvent: SendEvent) {
    const links = new Map<string, Link>();
    const connecting = new Map<string, AbortController>();
    let scan: NodeJS.Timeout | undefined;
    apps.set(sendEvent, links);

    const requireReadyRadio = () => {
      if (state.permissions.bluetooth !== 'granted') throw new Error('Bluetooth is not permitted');
      if (state.bluetooth.state !== 'PoweredOn') throw new Error(`Bluetooth is not ready: ${state.bluetooth.state}`);
    };
    const requireLink = (id: string) => {
      const link = links.get(id);
      if (!link) throw new Error(`Device ${id} is not connected`);
      return link;
    };
    const findCharacteristic = (id: string, service: string, characteristic: string, usage: 'written' | 'notifies') => {
      const link = requireLink(id);
      const module = modules.find(one => one.id === id)!;
      const isKnown = link.discovered && module.service === toShortUuid(service);
      if (!isKnown || characteristics(module)[usage] !== toShortUuid(characteristic))
        throw new Error(`Characteristic ${characteristic} of ${id} was not found`);
      return { link, module };
    };

    const answers: Answers<'ble'> = {
      'ble.state': () => state.bluetooth.state,
      'ble.scan': () => {
        logOperation('scan');
        requireReadyRadio();
        clearInterval(scan);
        scanningTabs.add(sendEvent);
        let sightings = 0;
        scan = setInterval(() => {
          // A linked module does not advertise.
          const module = findModule(state.scan[sightings++ % state.scan.length] ?? '');
          if (!module || links.has(module.id) || state.bluetooth.state !== 'PoweredOn') return;
          const { id, name } = module;
          if (name === NEW_MODULE_NAME && !state.waiting.bluetooth) return;
          sendEvent('ble.seen', { id, name, localName: name, rssi: module.rssi + Math.round(3 * Math.sin(sightings)) });
        }, 100).unref();
        return null;
      },
      'ble.stopScan': () => {
        if (scan) logOperation('stopScan');
        clearInterval(scan);
        scan = undefined;
        scanningTabs.delete(sendEvent);
        return null;
      },
      'ble.connect': async ({ id, mtu = 23, timeout = FOREVER }) => {
        logOperation('connect', id);
        requireReadyRadio();
        if (links.has(id)) return { mtu: requireLink(id).mtu };
        const succeeds = state.bluetooth.connect === 'works' && state.scan.some(name => findModule(name)?.id === id);
        const endsSoon = succeeds || state.bluetooth.connect === 'fails';
        connecting.get(id)?.abort();
        const connectAttempt = new AbortController();
        connecting.set(id, connectAttempt);
        await wait(endsSoon ? 250 : timeout, null, { signal: connectAttempt.signal, ref: false }).catch(() => {
          throw new Error(`Connecting to ${id} was called off`);
        });
        requireReadyRadio();
        if (!succeeds) throw new Error(`Connecting to ${id} ${endsSoon ? 'failed' : 'timed out'}`);
        const module = modules.find(one => one.id === id)!;
        const link = { mtu: Math.min(mtu, module.mtu ?? 512), discovered: false, notifies: false, isHeard: false };
        links.set(id, link);
        module.onLinked?.();
        return { mtu: link.mtu };
      },
      'ble.disconnect': ({ id }) => {
        logOperation('disconnect', id);
        connecting.get(id)?.abort();
        if (links.delete(id)) sendEvent('ble.disconnected', { id });
        return null;
      },
      'ble.isConnected': ({ id }) => links.has(id),
      'ble.discover': async ({ id }) => {
        logOperation('discover', id);
        await wait(100);
        requireLink(id).discovered = true;
        const module = modules.find(one => one.id === id)!;
        return Object.entries(characteristics(module)).map(([use, uuid]) => ({
          service: toLongUuid(module.service!),
          uuid: toLongUuid(uuid),
          isReadable: use === 'written',
          isWritableWithResponse: use === 'written',
          isWritableWithoutResponse: use === 'written',
          isNotifiable: use === 'notifies',
        }));
      },
      'ble.read': ({ id, service, characteristic }) => {
        findCharacteristic(id, service, characteristic, 'written');
        const bytes = lastNotifications.get(id) ?? Buffer.alloc(0);
        logOperation('read', id, characteristic, bytes);
        return bytes.toString('base64');
      },
      'ble.write': async ({ id, service, characteristic, value: text, response }) => {
        const bytes = Buffer.from(text, 'base64');
        const { link, module } = findCharacteristic(id, service, characteristic, 'written');
        if (bytes.length > link.mtu - 3)
          throw new Error(`${bytes.length} bytes are too many for an MTU of ${link.mtu}`);
        logOperation(response ? 'write' : 'writeWithoutResponse', id, characteristic, bytes);
        await wait(20);
        requireLink(id);
        // An answer never overtakes the confirmation of the write that asked for it.
        setTimeout(module.receive, 30, bytes).unref();
        return null;
      },
      'ble.notify': ({ id, service, characteristic, on }) => {
        findCharacteristic(id, service, characteristic, 'notifies').link.notifies = on;
        logOperation(on ? 'notify' : 'stopNotify', id, characteristic);
        return null;
      },
    };

    return {
      answers,
      close() {
        clearInterval(scan);
        for (const call of connecting.values()) call.abort();
        apps.delete(sendEvent);
        scanningTabs.delete(sendEvent);
      },
    };
  }

  return {
    open: openTab,
    getUsage: () => ({
      scanning: scanningTabs.size > 0,
      links: [...apps.values()].flatMap(links => [...links.keys()]),
    }),
    /** Ends links from outside: of one module by its name, or all. */
    endLinks(which: string | true, error: string) {
      for (const [sendEvent, links] of apps)
        for (const { id, name } of modules)
          if ((which === true || which === name || which === id) && links.delete(id))
            sendEvent('ble.disconnected', { id, error });
    },
  };
}
