/** The phone's Wi-Fi: the network at home, a new module's hotspot, and where the app's traffic goes. */
import { setTimeout as wait } from 'node:timers/promises';

import type { HotspotFlow, PermissionAnswer } from '../../src/platform/phoneWire.ts';
import { settings } from '../../src/shell/settings.ts';
import type { Answers, Surface } from './types.mts';

export const HOTSPOT = 'RavidoriVuzered';

export interface WifiState {
  /** The Wi-Fi network that the phone is on; null: none, and no local network either. */
  ssid: string | null;
  band: '2.4' | '5';
  system: HotspotFlow;
  wifi: {
    /** Of the network at home; null takes any. */
    password: string | null;
    /** The system keeps the network's name to itself: it gives none, or this text in its place. */
    hidden: boolean | string;
    /** So many of the next joins fail. */
    failingJoins: number;
  };
}

export type Wifi = ReturnType<typeof playWifi>;

export function playWifi(
  { log }: Surface,
  state: WifiState & { permissions: { location: PermissionAnswer }; waiting: { hotspot: boolean } },
) {
  let home = state.ssid!;
  /** The app's one request to the system: for a network that it joins, or for whichever Wi-Fi is there. */
  let held: { joins: boolean; granted: boolean } | undefined;

  const giveUp = () => {
    if (held?.joins && held.granted) state.ssid = home;
    held = undefined;
  };
  const ask = async (joins: boolean, ms: number, found: () => boolean) => {
    giveUp();
    const request = { joins, granted: false };
    held = request;
    await wait(ms, null, { ref: false });
    if (held !== request || !found()) throw new Error('Network not found or refused');
    request.granted = true;
  };
  const bound = () => state.system !== 'iphone' && Boolean(held?.granted);

  const answers: Answers<'wifi'> = {
    'wifi.current': () => {
      if (state.ssid === null) return { ssid: null, band: null };
      const hidden = state.wifi.hidden || state.permissions.location !== 'granted';
      return {
        ssid: hidden === true ? null : hidden || state.ssid,
        band: state.system === 'iphone' ? null : state.ssid === HOTSPOT ? '2.4' : state.band,
      };
    },
    'wifi.hotspotFlow': () => state.system,
    'wifi.join': async ({ ssid, password }) => {
      log({ kind: 'wifi', op: 'join', ssid });
      if (state.system === 'oldAndroid') throw new Error('Joining a network needs Android 10');
      const fails = state.wifi.failingJoins > 0;
      if (fails) state.wifi.failingJoins--;
      const right = ssid === HOTSPOT && password === settings.hotspotFactoryPassword;
      await ask(true, 300, () => right && !fails && state.waiting.hotspot);
      state.ssid = ssid;
      return null;
    },
    'wifi.bind': async () => {
      log({ kind: 'wifi', op: 'bind' });
      if (state.system !== 'iphone') await ask(false, 50, () => state.ssid !== null);
      return null;
    },
    'wifi.leave': () => {
      log({ kind: 'wifi', op: 'leave' });
      giveUp();
      return null;
    },
    'wifi.openSettings': () => {
      log({ kind: 'settings', page: 'network' });
      return null;
    },
  };

  return {
    answers,
    bound,
    /** Android sends nothing into a network without internet unless the app insists. */
    reachesHotspot: () => state.ssid === HOTSPOT && (state.system === 'iphone' || bound()),
    /** Whether the router at home lets a module in. */
    admits: (ssid: unknown, password: unknown) =>
      ssid === home && typeof password === 'string' && password === (state.wifi.password ?? password),
    hotspotGoes() {
      if (state.ssid !== HOTSPOT) return;
      state.ssid = home;
      if (held?.joins) held = undefined;
    },
    /** The user has chosen a network in the phone's settings; any but the hotspot is home from now on. */
    changedByHand() {
      if (held?.joins && held.granted) held = undefined;
      if (state.ssid !== null && state.ssid !== HOTSPOT) home = state.ssid;
    },
  };
}
