/** The phone that a browser does not have: radios, permissions, other apps and ads, played for every tab that asks. */
import { setTimeout as wait } from 'node:timers/promises';

import type { WebSocket } from 'ws';

import type { PermissionAnswer, PermissionName } from '../../src/platform/phoneWire.ts';
import { simulateNewModules, type NewModuleState } from './adding/newModules.mts';
import { simulateBluetooth, type BluetoothRadio } from './bluetooth.mts';
import { simulateCamera } from './camera.mts';
import { simulateHttp } from './http.mts';
import { simulateLan, type LanDevice } from './lan.mts';
import { workingSpeakers, type SpeakerQuirks } from './speakers/speakers.mts';
import { modulesInRange } from './surroundings.mts';
import { simulateTrade, type TradeState } from './payments.mts';
import type { Answers, PhoneSurroundings, SendEvent } from './types.mts';
import { simulateWifi, type WifiState } from './wifi.mts';

interface PhoneState extends TradeState, WifiState, NewModuleState {
  /** What the user answers when the app asks. */
  permissions: Record<PermissionName, PermissionAnswer>;
  /**
   * Names of the Bluetooth modules in range. Every device of the account has one: "velmorax-" and the last byte of its
   * address, in lower case.
   */
  scan: string[];
  /** Whether the phone can tell where it is. */
  position: boolean;
  /** The text of the code that is held before the camera. */
  code: string | null;
  /** True while another app is in front. */
  background: boolean;
  bluetooth: BluetoothRadio;
  speakers: SpeakerQuirks;
  /** The devices on the local network; at first those that are seeded with an address there. */
  lan: { address: string; devices: LanDevice[] };
  /** Schemes of links that the phone can open. */
  links: string[];
  /**
   * What the user's consent yields as `code`. `registering` and `authorising` hold the words with which WeChat fails
   * there; "" fails without a word, null does not fail.
   */
  wechat: { installed: boolean; code: string; registering: string | null; authorising: string | null };
}

type PartialField<T> = T extends unknown[] ? T : T extends object ? Partial<T> : T;

/** What `POST /sandbox/phone` takes: all that is to change. Lists are replaced whole. */
export type PhoneControl = { [K in keyof PhoneState]?: PartialField<PhoneState[K]> } & {
  /** Cuts the Bluetooth link to the module of this name; true: every link. */
  drop?: string | true;
};

const createInitialState = (): PhoneState => ({
  ssid: 'Home',
  band: '2.4',
  system: 'android',
  wifi: { password: null, hidden: false, failingJoins: 0 },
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
  scan: modulesInRange,
  speakers: workingSpeakers,
  background: false,
  bluetooth: { state: 'PoweredOn', connect: 'works', recv: 1 },
  lan: { address: '10.0.0.7', devices: [] },
  links: ['http', 'https', 'tel', 'mailto', 'app-settings', 'weixin'],
  wechat: { installed: true, code: 'sandbox-code', registering: null, authorising: null },
  ads: false,
  video: 'rewarded',
  payment: 'paid',
});

const throwIfSet = (message: string | null) => {
  if (message !== null) throw new Error(message);
};

export function simulatePhone(surroundings: PhoneSurroundings) {
  const state = createInitialState();
  const lan = simulateLan(surroundings, state);
  const wifi = simulateWifi(surroundings, state);
  const newcomers = simulateNewModules(surroundings, state, wifi, lan);
  const bluetooth = simulateBluetooth(surroundings, state, newcomers.setupFirmware);
  const http = simulateHttp(surroundings, state, wifi, newcomers.onHotspot);
  const camera = simulateCamera(surroundings, state);
  const tabs = new Map<WebSocket, SendEvent>();
  const sendToAllTabs: SendEvent = (event, data) => tabs.forEach(send => send(event, data));

  const setBackground = (background: boolean) => {
    if (state.background !== background) sendToAllTabs('app.state', background ? 'background' : 'active');
    state.background = background;
  };

  const position: Answers<'position'> = {
    'position.available': () => state.position && state.permissions.location === 'granted',
  };
  const clipboard: Answers<'clipboard'> = {
    'clipboard.set': ({ text }) => {
      surroundings.log({ kind: 'clipboard', text });
      return null;
    },
  };
  const permissions: Answers<'permission'> = {
    'permission.ask': ({ names }) => names.map(name => state.permissions[name]),
  };
  const links: Answers<'link'> = {
    'link.open': ({ url }) => {
      if (!state.links.includes(url.split(':')[0]!.toLowerCase()))
        throw new Error(`Nothing on this phone opens ${url}`);
      surroundings.log({ kind: 'link', url });
      return null;
    },
  };
  const { ads, pay } = simulateTrade(surroundings, state, sendToAllTabs, setBackground);
  const wechat: Answers<'wechat'> = {
    'wechat.pay': pay,
    'wechat.register': () => {
      throwIfSet(state.wechat.registering);
      return null;
    },
    'wechat.isInstalled': () => state.wechat.installed,
    'wechat.authorise': async () => {
      setBackground(true);
      await wait(600);
      setBackground(false);
      throwIfSet(state.wechat.authorising);
      return state.wechat.code;
    },
  };

  return {
    attach(socket: WebSocket) {
      const send = (message: object) => socket.send(JSON.stringify(message));
      const sendEvent: SendEvent = (event, data) => send({ event, data });
      const radios = [bluetooth.open(sendEvent), lan.open(sendEvent), camera.open(sendEvent)] as const;
      const answers = {
        ...radios[0].answers,
        ...radios[1].answers,
        ...radios[2].answers,
        ...wifi.answers,
        ...http,
        ...position,
        ...clipboard,
        ...permissions,
        ...links,
        ...wechat,
        ...ads,
      };
      tabs.set(socket, sendEvent);

      const answer = async (text: string) => {
        const { id, call, args } = JSON.parse(text) as { id: number; call: string; args: never };
        try {
          if (!Object.hasOwn(answers, call)) throw new Error(`The phone does not know "${call}"`);
          send({ id, result: await answers[call as keyof typeof answers](args) });
        } catch (error) {
          send({ id, error: (error as Error).message });
        }
      };
      socket.on('message', data => void answer((data as Buffer).toString()).catch(console.error));
      socket.on('close', () => {
        tabs.delete(socket);
        for (const radio of radios) radio.close();
      });
    },

    control(changes: object) {
      const { drop, background, ...rest } = changes as PhoneControl;
      for (const [name, value] of Object.entries(rest)) {
        if (!Object.hasOwn(state, name)) throw new Error(`The phone has no "${name}"`);
        const old = state[name as keyof PhoneState];
        const isPartial = value instanceof Object && !Array.isArray(value) && !Array.isArray(old);
        Object.assign(state, { [name]: isPartial ? { ...(old as object), ...value } : value });
      }
      if (rest.ssid !== undefined) wifi.onChangedByUser();
      if (rest.lan) lan.updateDevices();
      if (rest.bluetooth?.state) {
        sendToAllTabs('ble.state', rest.bluetooth.state);
        if (rest.bluetooth.state !== 'PoweredOn') bluetooth.endLinks(true, 'Bluetooth was switched off');
      }
      if (drop) bluetooth.endLinks(drop, 'The link was lost');
      if (background !== undefined) setBackground(background);
    },

    /** What the app has made of the phone, and may have left behind. */
    getAppUsage: () => ({
      ssid: state.ssid,
      bound: wifi.isBound(),
      ports: lan.getOpenPorts(),
      ...bluetooth.getUsage(),
      camera: camera.isOn(),
    }),

    /** The tabs are cut off; they find another phone when they ask again. */
    stop() {
      for (const socket of tabs.keys()) socket.terminate();
    },
  };
}
