/** The simulated phone's Bluetooth: scans, connections, and reading and writing characteristics. */
import { setTimeout as wait } from 'node:timers/promises';

import type { BleState, HotspotFlow, PermissionAnswer } from '../../src/platform/phoneProtocol.ts';
import { createSpeakers, type SpeakerOptions } from './speakers/speakers.mts';
import {
  getCharacteristics,
  NEW_MODULE_NAME,
  listSimulatedBluetoothDevices,
  type BluetoothModule,
} from './bluetoothModules.mts';
import type { CallHandlers, ModuleFirmware, PhoneContext, SendEvent } from './types.mts';

/** The state of the phone's Bluetooth, which tests can change. */
export interface BluetoothRadio {
  /** "Unknown" while an iPhone asks the user whether the app may use Bluetooth. */
  state: BleState | 'Unknown';
  /** Whether connecting succeeds, hangs until its timeout, or fails. */
  connect: 'works' | 'hangs' | 'fails';
  /** Whether the phone finishes its search for the services of a module. */
  discover: 'works' | 'hangs';
  /** Whether modules accept that the app turns notifications on. */
  notify: 'works' | 'fails';
  /** How a new module answers when it receives Wi-Fi credentials: 1 if it accepts them, 0 if it rejects them. */
  recv: 0 | 1;
}

/** The connection between a browser tab and a Bluetooth module. */
interface Link {
  /** The MTU that the app gets. */
  mtu: number;
  /** How many bytes a notification holds. The module sends longer messages in parts. */
  notificationSize: number;
  /**
   * Whether the app has requested the list of characteristics. The app can't use any characteristic before this
   * request.
   */
  isDiscovered: boolean;
  /** Whether the app has turned notifications on. */
  isNotifying: boolean;
  /**
   * Whether the app has received a notification over this connection. Only the first notification is logged, as
   * "heard".
   */
  hasReceivedValue: boolean;
}

const toLongUuid = (short: string) => `0000${short}-0000-1000-8000-00805f9b34fb`;
const toShortUuid = (uuid: string) =>
  /^0000(.{4})-0000-1000-8000-00805f9b34fb$/i.exec(uuid)?.[1]!.toLowerCase() ?? uuid;
/** The MTU that a simulated iPhone negotiates. Some real ones negotiate up to 293. */
const IPHONE_MTU = 185;
/** The name that is stored in each module. An iPhone shows it instead of the advertised one after a connection. */
const STORED_NAME = 'BLE module';
/** Each write and each notification has a header of this length, in bytes. The header counts towards the MTU. */
const HEADER_SIZE = 3;
/** The longest delay that a timer supports, in ms. */
const FOREVER = 2 ** 31 - 1;

export function simulateBluetooth(
  { log, devices }: PhoneContext,
  state: {
    bluetooth: BluetoothRadio;
    permissions: { bluetooth: PermissionAnswer };
    system: HotspotFlow;
    scan: string[];
    speakers: SpeakerOptions;
    waiting: { bluetooth: boolean };
  },
  newModuleFirmware: ModuleFirmware,
) {
  /** The Bluetooth connections of each browser tab. The keys of the inner map are the ids of the modules. */
  const linksByTab = new Map<SendEvent, Map<string, Link>>();
  const scanningTabs = new Set<SendEvent>();
  /** The ids of the modules to which the phone was connected at least once. An iPhone shows their stored names. */
  const knownIds = new Set<string>();

  /**
   * The last notification of each module, by the module's id. The app gets the same bytes when it reads a
   * characteristic of the module.
   */
  const lastNotifications = new Map<string, Buffer>();
  const modules = [
    ...listSimulatedBluetoothDevices(devices, newModuleFirmware),
    ...createSpeakers(() => state.speakers),
  ].map(
    // Don't replace `Object.assign` by `{ ...module }`: the copy would lose the getters of the speakers.
    module => Object.assign(module, { receive: module.firmware(bytes => notifyTabs(module, bytes)) }),
  );
  /** Finds a module by its name. If the module has no name, `name` is the module's id. */
  const findModuleByName = (name: string) => modules.find(module => (module.name ?? module.id) === name);
  const findModuleById = (id: string | undefined) => modules.find(module => module.id === id);

  /** Sends a notification to all tabs that are connected to the module. Splits it if it is too long for the MTU. */
  function notifyTabs(module: BluetoothModule, bytes: Buffer) {
    lastNotifications.set(module.id, bytes);
    for (const [sendEvent, links] of linksByTab) {
      const link = links.get(module.id);
      if (!link?.isNotifying) continue;
      for (let offset = 0; offset < bytes.length; offset += link.notificationSize)
        sendEvent('ble.value', createValueEvent(module, bytes.subarray(offset, offset + link.notificationSize)));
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
  /** Adds an entry to the sandbox's log. Browser tests wait for some of these entries. */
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
    /**
     * The last attempt to connect to each module, by the module's id. An attempt stays in this map after its end,
     * because aborting it then has no effect.
     */
    const connectAttempts = new Map<string, AbortController>();
    let scan: NodeJS.Timeout | undefined;
    linksByTab.set(sendEvent, links);

    const waitForKnownState = async () => {
      while (state.bluetooth.state === 'Unknown') await wait(50, null, { ref: false });
      return state.bluetooth.state;
    };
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
      const isKnown = link.isDiscovered && module.service === toShortUuid(service);
      if (!isKnown || getCharacteristics(module)[usage] !== toShortUuid(characteristic))
        throw new Error(`Characteristic ${characteristic} of ${id} was not found`);
      return { link, module };
    };

    /** Resolves when the phone is connected to the module. Otherwise, throws at the timeout or earlier. */
    const attemptToConnect = async (id: string, timeout: number) => {
      const isInRange = state.scan.some(name => findModuleByName(name)?.id === id);
      const succeeds = state.bluetooth.connect === 'works' && isInRange;
      const endsBeforeTimeout = succeeds || state.bluetooth.connect === 'fails';
      const duration = endsBeforeTimeout ? 250 : timeout;
      connectAttempts.get(id)?.abort();
      const connectAttempt = new AbortController();
      connectAttempts.set(id, connectAttempt);
      await wait(duration, null, { signal: connectAttempt.signal, ref: false }).catch(() => {
        throw new Error(`Connecting to ${id} was called off`);
      });
      requireBluetoothReady();
      if (!succeeds) throw new Error(`Connecting to ${id} ${endsBeforeTimeout ? 'failed' : 'timed out'}`);
    };
    const createLink = (module: BluetoothModule, requestedMtu: number): Link => {
      const isIphone = state.system === 'iphone';
      const negotiatedMtu = Math.min(isIphone ? IPHONE_MTU : requestedMtu, module.mtu ?? 512);
      return {
        // An iPhone splits long writes by itself, so the app may send as much as Bluetooth allows.
        mtu: isIphone ? 512 + HEADER_SIZE : negotiatedMtu,
        notificationSize: negotiatedMtu - HEADER_SIZE,
        isDiscovered: false,
        isNotifying: false,
        hasReceivedValue: false,
      };
    };

    let advertisementCount = 0;
    /** Reports the next module in `state.scan` to the app. After the last module, continues with the first. */
    const advertiseNextModule = () => {
      const moduleName = state.scan[advertisementCount % state.scan.length] ?? '';
      advertisementCount++;
      const module = findModuleByName(moduleName);
      // A connected module doesn't advertise.
      if (!module || links.has(module.id) || state.bluetooth.state !== 'PoweredOn') return;
      const { id, name } = module;
      if (name === NEW_MODULE_NAME && !state.waiting.bluetooth) return;
      // Let the signal strength vary a little.
      const rssi = module.rssi + Math.round(3 * Math.sin(advertisementCount));
      const showsStoredName = state.system === 'iphone' && knownIds.has(id);
      sendEvent('ble.seen', { id, name: showsStoredName ? STORED_NAME : name, localName: name, rssi });
    };

    const handlers: CallHandlers<'ble'> = {
      'ble.state': waitForKnownState,
      'ble.scan': async () => {
        await waitForKnownState();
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
        const currentLink = links.get(id);
        if (currentLink) return { mtu: currentLink.mtu };
        await attemptToConnect(id, timeout);
        const module = findModuleById(id)!;
        const link = createLink(module, mtu);
        links.set(id, link);
        knownIds.add(id);
        module.onLinked?.();
        return { mtu: link.mtu };
      },
      'ble.disconnect': ({ id }) => {
        logOperation('disconnect', id);
        connectAttempts.get(id)?.abort();
        if (links.delete(id)) sendEvent('ble.disconnected', { id });
        return null;
      },
      'ble.isConnected': ({ id }) => links.has(id),
      'ble.discover': async ({ id }) => {
        logOperation('discover', id);
        await wait(100);
        // A search that hangs only ends with the connection. `requireLink` then throws.
        if (state.bluetooth.discover === 'hangs') while (links.has(id)) await wait(100);
        requireLink(id).isDiscovered = true;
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
      'ble.write': async ({ id, service, characteristic, value, response }) => {
        const bytes = Buffer.from(value, 'base64');
        const { link, module } = requireCharacteristic(id, service, characteristic, 'written');
        if (bytes.length > link.mtu - HEADER_SIZE)
          throw new Error(`${bytes.length} bytes are too many for an MTU of ${link.mtu}`);
        logOperation(response ? 'write' : 'writeWithoutResponse', id, characteristic, bytes);
        await wait(20);
        requireLink(id);
        // Wait before the module gets the bytes, so that the module's reply arrives after the confirmation of this
        // write.
        setTimeout(module.receive, 30, bytes).unref();
        return null;
      },
      'ble.notify': ({ id, service, characteristic, on }) => {
        const { link } = requireCharacteristic(id, service, characteristic, 'notifies');
        if (on && state.bluetooth.notify === 'fails') throw new Error(`Module ${id} sends no notifications`);
        link.isNotifying = on;
        logOperation(on ? 'notify' : 'stopNotify', id, characteristic);
        return null;
      },
    };

    return {
      handlers,
      close() {
        clearInterval(scan);
        for (const attempt of connectAttempts.values()) attempt.abort();
        linksByTab.delete(sendEvent);
        scanningTabs.delete(sendEvent);
      },
    };
  }

  return {
    connectTab,
    getResourcesInUse: () => ({
      scanning: scanningTabs.size > 0,
      links: [...linksByTab.values()].flatMap(links => [...links.keys()]),
    }),
    /**
     * Ends the connections to the module with this name or id. Without `nameOrId`, ends all connections. The app gets
     * `error` as the reason.
     */
    endLinks(error: string, nameOrId?: string) {
      const targets = nameOrId ? modules.filter(({ id, name }) => nameOrId === name || nameOrId === id) : modules;
      for (const [sendEvent, links] of linksByTab)
        for (const { id } of targets) {
          const wasConnected = links.delete(id);
          if (wasConnected) sendEvent('ble.disconnected', { id, error });
        }
    },
  };
}
