/** The simulated phone's Bluetooth: scans, connections, and reading and writing characteristics. */
import { setTimeout as wait } from 'node:timers/promises';

import type { BleState, PermissionAnswer } from '../../src/platform/phoneProtocol.ts';
import { createSpeakers, type SpeakerOptions } from './speakers/speakers.mts';
import {
  getCharacteristics,
  NEW_MODULE_NAME,
  createBluetoothModules,
  type BluetoothModule,
} from './bluetoothModules.mts';
import type { CallHandlers, ModuleFirmware, PhoneContext, SendEvent } from './types.mts';

export interface BluetoothRadio {
  state: BleState;
  /** Whether connecting succeeds, hangs until its timeout, or fails. */
  connect: 'works' | 'hangs' | 'fails';
  /** A new module's answer when it receives Wi-Fi credentials: 1 accepts them, 0 refuses them. */
  recv: 0 | 1;
}

interface Link {
  mtu: number;
  discovered: boolean;
  notifies: boolean;
  /** Whether the app has received a notification over this connection. The first one is logged as "heard". */
  hasReceivedValue: boolean;
}

const toLongUuid = (short: string) => `0000${short}-0000-1000-8000-00805f9b34fb`;
const toShortUuid = (uuid: string) =>
  /^0000(.{4})-0000-1000-8000-00805f9b34fb$/i.exec(uuid)?.[1]!.toLowerCase() ?? uuid;
const FOREVER = 2 ** 31 - 1;

export function simulateBluetooth(
  { log, devices }: PhoneContext,
  state: {
    bluetooth: BluetoothRadio;
    permissions: { bluetooth: PermissionAnswer };
    scan: string[];
    speakers: SpeakerOptions;
    waiting: { bluetooth: boolean };
  },
  newModuleFirmware: ModuleFirmware,
) {
  /** The connections of each browser tab, by the module's id. */
  const linksByTab = new Map<SendEvent, Map<string, Link>>();
  const scanningTabs = new Set<SendEvent>();

  /** Each module's last notification. Reading its characteristic returns the same bytes. */
  const lastNotifications = new Map<string, Buffer>();
  const modules = [...createBluetoothModules(devices, newModuleFirmware), ...createSpeakers(() => state.speakers)].map(
    // Add to the object instead of copying it, because a speaker has getters.
    module => Object.assign(module, { receive: module.firmware(bytes => notifyTabs(module, bytes)) }),
  );
  /** `name` is the id for a module without a name. */
  const findModuleByName = (name: string) => modules.find(module => (module.name ?? module.id) === name);
  const findModuleById = (id: string | undefined) => modules.find(module => module.id === id);

  function notifyTabs(module: BluetoothModule, bytes: Buffer) {
    lastNotifications.set(module.id, bytes);
    for (const [sendEvent, links] of linksByTab) {
      const link = links.get(module.id);
      if (!link?.notifies) continue;
      sendEvent('ble.value', createValueEvent(module, bytes));
      if (!link.hasReceivedValue) logOperation('heard', module.id);
      link.hasReceivedValue = true;
    }
  }

  const createValueEvent = (module: BluetoothModule, bytes: Buffer) => ({
    id: module.id,
    service: toLongUuid(module.service!),
    characteristic: toLongUuid(getCharacteristics(module).notifies!),
    value: bytes.toString('base64'),
  });
  const logOperation = (op: string, id?: string, characteristic?: string, bytes?: Buffer) =>
    log({
      kind: 'bluetooth',
      device: findModuleById(id)?.name ?? id ?? null,
      op,
      characteristic: characteristic ? toShortUuid(characteristic) : null,
      hex: bytes?.toString('hex') ?? null,
    });

  function connectTab(sendEvent: SendEvent) {
    const links = new Map<string, Link>();
    const connecting = new Map<string, AbortController>();
    let scan: NodeJS.Timeout | undefined;
    linksByTab.set(sendEvent, links);

    const requireBluetoothReady = () => {
      if (state.permissions.bluetooth !== 'granted') throw new Error('Bluetooth is not permitted');
      if (state.bluetooth.state !== 'PoweredOn') throw new Error(`Bluetooth is not ready: ${state.bluetooth.state}`);
    };
    const requireLink = (id: string) => {
      const link = links.get(id);
      if (!link) throw new Error(`Device ${id} is not connected`);
      return link;
    };
    const requireCharacteristic = (
      id: string,
      service: string,
      characteristic: string,
      usage: 'written' | 'notifies',
    ) => {
      const link = requireLink(id);
      const module = findModuleById(id)!;
      const isKnown = link.discovered && module.service === toShortUuid(service);
      if (!isKnown || getCharacteristics(module)[usage] !== toShortUuid(characteristic))
        throw new Error(`Characteristic ${characteristic} of ${id} was not found`);
      return { link, module };
    };

    let advertisementCount = 0;
    /** Reports the next module in range. `state.scan` is repeated for as long as the scan runs. */
    const advertiseNextModule = () => {
      const moduleName = state.scan[advertisementCount % state.scan.length] ?? '';
      advertisementCount++;
      const module = findModuleByName(moduleName);
      // A connected module doesn't advertise.
      if (!module || links.has(module.id) || state.bluetooth.state !== 'PoweredOn') return;
      const { id, name } = module;
      if (name === NEW_MODULE_NAME && !state.waiting.bluetooth) return;
      const rssi = module.rssi + Math.round(3 * Math.sin(advertisementCount));
      sendEvent('ble.seen', { id, name, localName: name, rssi });
    };

    const handlers: CallHandlers<'ble'> = {
      'ble.state': () => state.bluetooth.state,
      'ble.scan': () => {
        logOperation('scan');
        requireBluetoothReady();
        clearInterval(scan);
        scanningTabs.add(sendEvent);
        advertisementCount = 0;
        scan = setInterval(advertiseNextModule, 100).unref();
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
        requireBluetoothReady();
        if (links.has(id)) return { mtu: requireLink(id).mtu };
        const isInRange = state.scan.some(name => findModuleByName(name)?.id === id);
        const succeeds = state.bluetooth.connect === 'works' && isInRange;
        const endsBeforeTimeout = succeeds || state.bluetooth.connect === 'fails';
        const duration = endsBeforeTimeout ? 250 : timeout;
        connecting.get(id)?.abort();
        const connectAttempt = new AbortController();
        connecting.set(id, connectAttempt);
        await wait(duration, null, { signal: connectAttempt.signal, ref: false }).catch(() => {
          throw new Error(`Connecting to ${id} was called off`);
        });
        requireBluetoothReady();
        if (!succeeds) throw new Error(`Connecting to ${id} ${endsBeforeTimeout ? 'failed' : 'timed out'}`);
        const module = findModuleById(id)!;
        const link = {
          mtu: Math.min(mtu, module.mtu ?? 512),
          discovered: false,
          notifies: false,
          hasReceivedValue: false,
        };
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
        const module = findModuleById(id)!;
        return Object.entries(getCharacteristics(module)).map(([use, uuid]) => ({
          service: toLongUuid(module.service!),
          uuid: toLongUuid(uuid),
          isReadable: use === 'written',
          isWritableWithResponse: use === 'written',
          isWritableWithoutResponse: use === 'written',
          isNotifiable: use === 'notifies',
        }));
      },
      'ble.read': ({ id, service, characteristic }) => {
        requireCharacteristic(id, service, characteristic, 'written');
        const bytes = lastNotifications.get(id) ?? Buffer.alloc(0);
        logOperation('read', id, characteristic, bytes);
        return bytes.toString('base64');
      },
      'ble.write': async ({ id, service, characteristic, value: text, response }) => {
        const bytes = Buffer.from(text, 'base64');
        const { link, module } = requireCharacteristic(id, service, characteristic, 'written');
        if (bytes.length > link.mtu - 3)
          throw new Error(`${bytes.length} bytes are too many for an MTU of ${link.mtu}`);
        logOperation(response ? 'write' : 'writeWithoutResponse', id, characteristic, bytes);
        await wait(20);
        requireLink(id);
        // Pass the bytes on later, so that the module's reply arrives after the confirmation of this write.
        setTimeout(module.receive, 30, bytes).unref();
        return null;
      },
      'ble.notify': ({ id, service, characteristic, on }) => {
        requireCharacteristic(id, service, characteristic, 'notifies').link.notifies = on;
        logOperation(on ? 'notify' : 'stopNotify', id, characteristic);
        return null;
      },
    };

    return {
      handlers,
      close() {
        clearInterval(scan);
        for (const call of connecting.values()) call.abort();
        linksByTab.delete(sendEvent);
        scanningTabs.delete(sendEvent);
      },
    };
  }

  return {
    connectTab,
    getUsage: () => ({
      scanning: scanningTabs.size > 0,
      links: [...linksByTab.values()].flatMap(links => [...links.keys()]),
    }),
    /** Ends the connections to one module, given by name or id, or to all modules if `target` is true. */
    endLinks(target: string | true, error: string) {
      const targets = modules.filter(({ id, name }) => target === true || target === name || target === id);
      for (const [sendEvent, links] of linksByTab)
        for (const { id } of targets) {
          const wasConnected = links.delete(id);
          if (wasConnected) sendEvent('ble.disconnected', { id, error });
        }
    },
  };
}
