/** The phone that a browser does not have: radios, permissions, other apps and ads, played for every tab that asks. */
import { setTimeout as wait } from 'node:timers/promises';

import type { WebSocket } from 'ws';

import type { PermissionAnswer, PermissionName } from '../../src/platform/phoneWire.ts';
import { playNewcomers, type NewcomerState } from './adding/newcomers.mts';
import { playBluetooth, type Radio } from './bluetooth.mts';
import { playCamera } from './camera.mts';
import { playHttp } from './http.mts';
import { playLan, type LanDevice } from './lan.mts';
import { soundSpeakers, type SpeakerQuirks } from './speakers/speakers.mts';
import { inRange } from './surroundings.mts';
import { playTrade, type Trade } from './trade.mts';
import type { Answers, Surface, Tell } from './types.mts';
import { playWifi, type WifiState } from './wifi.mts';

interface PhoneState extends Trade, WifiState, NewcomerState {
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
  bluetooth: Radio;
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

type Part<T> = T extends unknown[] ? T : T extends object ? Partial<T> : T;

/** What `POST /sandbox/phone` takes: all that is to change. Lists are replaced whole. */
export type PhoneControl = { [K in keyof PhoneState]?: Part<PhoneState[K]> } & {
  /** Cuts the Bluetooth link to the module of this name; true: every link. */
  drop?: string | true;
};

const switchedOn = (): PhoneState => ({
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
  scan: inRange,
  speakers: soundSpeakers,
  background: false,
  bluetooth: { state: 'PoweredOn', connect: 'works', recv: 1 },
  lan: { address: '10.0.0.7', devices: [] },
  links: ['http', 'https', 'tel', 'mailto', 'app-settings', 'weixin'],
  wechat: { installed: true, code: 'sandbox-code', registering: null, authorising: null },
  ads: false,
  video: 'rewarded',
  payment: 'paid',
});

const fail = (words: string | null) => {
  if (words !== null) throw new Error(words);
};

export function playPhone(desk: Surface) {
  const state = switchedOn();
  const lan = playLan(desk, state);
  const wifi = playWifi(desk, state);
  const newcomers = playNewcomers(desk, state, wifi, lan);
  const bluetooth = playBluetooth(desk, state, newcomers.overBluetooth);
  const http = playHttp(desk, state, wifi, newcomers.onHotspot);
  const camera = playCamera(desk, state);
  const tabs = new Map<WebSocket, Tell>();
  const tellAll: Tell = (event, data) => tabs.forEach(tell => tell(event, data));

  const go = (background: boolean) => {
    if (state.background !== background) tellAll('app.state', background ? 'background' : 'active');
    state.background = background;
  };

  const position: Answers<'position'> = {
    'position.available': () => state.position && state.permissions.location === 'granted',
  };
  const clipboard: Answers<'clipboard'> = {
    'clipboard.set': ({ text }) => {
      desk.log({ kind: 'clipboard', text });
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
      desk.log({ kind: 'link', url });
      return null;
    },
  };
  const { ads, pay } = playTrade(desk, state, tellAll, go);
  const wechat: Answers<'wechat'> = {
    'wechat.pay': pay,
    'wechat.register': () => {
      fail(state.wechat.registering);
      return null;
    },
    'wechat.isInstalled': () => state.wechat.installed,
    'wechat.authorise': async () => {
      go(true);
      await wait(600);
      go(false);
      fail(state.wechat.authorising);
      return state.wechat.code;
    },
  };

  return {
    attach(socket: WebSocket) {
      const send = (message: object) => socket.send(JSON.stringify(message));
      const tell: Tell = (event, data) => send({ event, data });
      const own = [bluetooth.open(tell), lan.open(tell), camera.open(tell)] as const;
      const answers = {
        ...own[0].answers,
        ...own[1].answers,
        ...own[2].answers,
        ...wifi.answers,
        ...http,
        ...position,
        ...clipboard,
        ...permissions,
        ...links,
        ...wechat,
        ...ads,
      };
      tabs.set(socket, tell);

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
        for (const part of own) part.close();
      });
    },

    control(patch: object) {
      const { drop, background, ...rest } = patch as PhoneControl;
      for (const [name, value] of Object.entries(rest)) {
        if (!Object.hasOwn(state, name)) throw new Error(`The phone has no "${name}"`);
        const old = state[name as keyof PhoneState];
        const parts = value instanceof Object && !Array.isArray(value) && !Array.isArray(old);
        Object.assign(state, { [name]: parts ? { ...(old as object), ...value } : value });
      }
      if (rest.ssid !== undefined) wifi.changedByHand();
      if (rest.lan) lan.place();
      if (rest.bluetooth?.state) {
        tellAll('ble.state', rest.bluetooth.state);
        if (rest.bluetooth.state !== 'PoweredOn') bluetooth.lose(true, 'Bluetooth was switched off');
      }
      if (drop) bluetooth.lose(drop, 'The link was lost');
      if (background !== undefined) go(background);
    },

    /** What the app has made of the phone, and may have left behind. */
    look: () => ({
      ssid: state.ssid,
      bound: wifi.bound(),
      ports: lan.ports(),
      ...bluetooth.look(),
      camera: camera.on(),
    }),

    /** The tabs are cut off; they find another phone when they ask again. */
    stop() {
      for (const socket of tabs.keys()) socket.terminate();
    },
  };
}
