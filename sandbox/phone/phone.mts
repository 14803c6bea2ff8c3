/**
 * The simulated phone. When the app runs in a browser, it uses the simulated phone for everything that browsers don't
 * have: Bluetooth, LAN sockets, permissions, WeChat and ads.
 */
import { setTimeout as wait } from 'node:timers/promises';

import type { WebSocket } from 'ws';

import type { PermissionAnswer, PermissionName } from '../../src/platform/phoneProtocol.ts';
import { simulateNewModules, type NewModuleState } from './provisioning/newModules.mts';
import { simulateBluetooth, type BluetoothRadio } from './bluetooth.mts';
import { simulateCamera } from './camera.mts';
import { simulateHttp } from './http.mts';
import { simulateLan, type LanDevice } from './lan.mts';
import { defaultSpeakerOptions, type SpeakerOptions } from './speakers/speakers.mts';
import { moduleNamesInRange } from './bluetoothModules.mts';
import { simulatePaymentsAndAds, type PaymentAndAdState } from './paymentsAndAds.mts';
import type { CallHandlers, PhoneContext, SendEvent } from './types.mts';
import { simulateWifi, type WifiState } from './wifi.mts';

interface PhoneState extends PaymentAndAdState, WifiState, NewModuleState {
  /** The user's answers to permission requests. */
  permissions: Record<PermissionName, PermissionAnswer>;
  /**
   * Names of the Bluetooth modules in range. The module of an account's device is called "velmorax-" and the last byte
   * of the device's MAC address, in lower case.
   */
  scan: string[];
  /** Whether location services are on. */
  position: boolean;
  /** The text of the QR code in front of the camera. Null if there is no code. */
  code: string | null;
  /** Whether the app is in the background. */
  background: boolean;
  bluetooth: BluetoothRadio;
  speakers: SpeakerOptions;
  /**
   * The IP address of the phone, and the devices on its local network. By default, these are all devices that were
   * created with a LAN address.
   */
  lan: { address: string; devices: LanDevice[] };
  /** The URL schemes that the phone can open. */
  links: string[];
  /**
   * `code` is the authorization code that WeChat returns when the user agrees. If `registering` is a text, the call
   * "wechat.register" fails with this text as the error message. If `authorising` is a text, the call
   * "wechat.authorise" fails with this text.
   */
  wechat: { installed: boolean; code: string; registering: string | null; authorising: string | null };
}

type PartialField<T> = T extends unknown[] ? T : T extends object ? Partial<T> : T;

/**
 * The body of `POST /sandbox/phone`: the fields of the phone's state that a test changes. If a field is an object, the
 * test only needs to send the properties that change. Any other value replaces the current value.
 */
export type PhoneControl = { [K in keyof PhoneState]?: PartialField<PhoneState[K]> } & {
  /** Disconnects the Bluetooth module with this name, or all modules if true. */
  drop?: string | true;
};

const createInitialState = (): PhoneState => ({
  ssid: 'Home',
  band: '2.4',
  system: 'android',
  wifi: { password: null, hidden: false, failingJoins: 0, localNetwork: true },
  waiting: { touch: true, hotspot: true, bluetooth: true },
  odd: { touch: null, prdt: null, wificfg: null },
  position: true,
  code: null,
  permissions: {
    bluetooth: 'granted',
    location: 'granted',
    camera: 'granted',
    photos: 'granted',
    nearbyWifi: 'granted',
  },
  scan: moduleNamesInRange,
  speakers: defaultSpeakerOptions,
  background: false,
  bluetooth: { state: 'PoweredOn', connect: 'works', discover: 'works', notify: 'works', recv: 1 },
  lan: { address: '10.0.0.7', devices: [] },
  links: ['http', 'https', 'tel', 'mailto', 'app-settings', 'weixin'],
  wechat: { installed: true, code: 'sandbox-code', registering: null, authorising: null },
  ads: false,
  video: 'rewarded',
  payment: 'paid',
});

/** Throws an error if a test has set an error message for this call. The message can be an empty text. */
const throwErrorOfTest = (message: string | null) => {
  if (message !== null) throw new Error(message);
};

export function simulatePhone(context: PhoneContext) {
  const state = createInitialState();
  const lan = simulateLan(context, state);
  const wifi = simulateWifi(context, state);
  const newModules = simulateNewModules(context, state, wifi, lan);
  const bluetooth = simulateBluetooth(context, state, newModules.bluetoothSetupFirmware);
  const http = simulateHttp(context, state, wifi, newModules.handleHotspotRequest);
  const camera = simulateCamera(context, state);
  const tabs = new Map<WebSocket, SendEvent>();
  const sendToAllTabs: SendEvent = (event, data) => tabs.forEach(send => send(event, data));

  const setInBackground = (background: boolean) => {
    if (state.background !== background) sendToAllTabs('app.state', background ? 'background' : 'active');
    state.background = background;
  };

  const position: CallHandlers<'position'> = {
    'position.available': () => state.position && state.permissions.location === 'granted',
  };
  const tabsKeepingDisplayOn = new Set<WebSocket>();
  const createDisplayHandlers = (socket: WebSocket): CallHandlers<'display'> => ({
    'display.keepOn': ({ on }) => {
      if (on) tabsKeepingDisplayOn.add(socket);
      else tabsKeepingDisplayOn.delete(socket);
      return null;
    },
  });
  const clipboard: CallHandlers<'clipboard'> = {
    'clipboard.set': ({ text }) => {
      context.log({ kind: 'clipboard', text });
      return null;
    },
  };
  const permissions: CallHandlers<'permission'> = {
    'permission.ask': ({ names }) => names.map(name => state.permissions[name]),
  };
  const links: CallHandlers<'link'> = {
    'link.open': ({ url }) => {
      if (!state.links.includes(url.split(':')[0]!.toLowerCase()))
        throw new Error(`Nothing on this phone opens ${url}`);
      context.log({ kind: 'link', url });
      return null;
    },
  };
  const { ads, payWithWeChat } = simulatePaymentsAndAds(context, state, sendToAllTabs, setInBackground);
  const wechat: CallHandlers<'wechat'> = {
    'wechat.pay': payWithWeChat,
    'wechat.register': () => {
      throwErrorOfTest(state.wechat.registering);
      return null;
    },
    'wechat.isInstalled': () => state.wechat.installed,
    'wechat.authorise': async () => {
      // The user is in WeChat for a moment.
      setInBackground(true);
      await wait(600);
      setInBackground(false);
      throwErrorOfTest(state.wechat.authorising);
      return state.wechat.code;
    },
  };

  return {
    /** Connects a browser tab in which the app runs. */
    connectTab(socket: WebSocket) {
      const send = (message: object) => socket.send(JSON.stringify(message));
      const sendEvent: SendEvent = (event, data) => send({ event, data });
      const bluetoothTab = bluetooth.connectTab(sendEvent);
      const lanTab = lan.connectTab(sendEvent);
      const cameraTab = camera.connectTab(sendEvent);
      const handlers = {
        ...bluetoothTab.handlers,
        ...lanTab.handlers,
        ...cameraTab.handlers,
        ...wifi.handlers,
        ...http,
        ...position,
        ...createDisplayHandlers(socket),
        ...clipboard,
        ...permissions,
        ...links,
        ...wechat,
        ...ads,
      };
      tabs.set(socket, sendEvent);

      const handleMessage = async (text: string) => {
        const { id, call, args } = JSON.parse(text) as { id: number; call: string; args: never };
        try {
          if (!Object.hasOwn(handlers, call)) throw new Error(`The phone does not know "${call}"`);
          send({ id, result: await handlers[call as keyof typeof handlers](args) });
        } catch (error) {
          send({ id, error: (error as Error).message });
        }
      };
      socket.on('message', data => void handleMessage((data as Buffer).toString()).catch(console.error));
      socket.on('close', () => {
        tabs.delete(socket);
        tabsKeepingDisplayOn.delete(socket);
        bluetoothTab.close();
        lanTab.close();
        cameraTab.close();
      });
    },

    /** Applies the body of `POST /sandbox/phone`. `PhoneControl` describes the possible changes. */
    applyControl(changes: object) {
      const { drop, background, ...stateChanges } = changes as PhoneControl;
      for (const [name, value] of Object.entries(stateChanges)) {
        if (!Object.hasOwn(state, name)) throw new Error(`The phone has no "${name}"`);
        const currentValue = state[name as keyof PhoneState];
        const shouldMerge = value instanceof Object && !Array.isArray(value) && !Array.isArray(currentValue);
        const newValue = shouldMerge ? { ...(currentValue as object), ...value } : value;
        Object.assign(state, { [name]: newValue });
      }
      if (stateChanges.ssid !== undefined) {
        wifi.onNetworkChosenByUser();
        lan.onNetworkChosenByUser();
      }
      if (stateChanges.lan) lan.updateDevices();
      const bluetoothState = stateChanges.bluetooth?.state;
      if (bluetoothState && bluetoothState !== 'Unknown') {
        sendToAllTabs('ble.state', bluetoothState);
        if (bluetoothState !== 'PoweredOn') bluetooth.endLinks('Bluetooth was switched off');
      }
      if (drop) bluetooth.endLinks('The link was lost', drop === true ? undefined : drop);
      if (background !== undefined) setInBackground(background);
    },

    /**
     * Returns which resources of the phone the app is using. Tests use this to check that the app releases its
     * resources.
     */
    getResourcesInUse: () => ({
      ssid: state.ssid,
      bound: wifi.isBound(),
      ports: lan.getOpenPorts(),
      ...bluetooth.getResourcesInUse(),
      camera: camera.isOn(),
      keepsDisplayOn: tabsKeepingDisplayOn.size > 0,
    }),

    /** Disconnects all browser tabs. After a reset of the sandbox, the tabs connect to the new simulated phone. */
    stop() {
      for (const socket of tabs.keys()) socket.terminate();
    },
  };
}
