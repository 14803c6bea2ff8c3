/** The phone's Wi-Fi: the network at home, a new module's hotspot, and where the app's traffic goes. */
import { setTimeout as wait } from 'node:timers/promises';

import type { HotspotFlow, PermissionAnswer } from '../../src/platform/phoneWire.ts';
import { settings } from '../../src/shell/settings.ts';
import type { Answers, PhoneSurroundings } from './types.mts';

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

export type Wifi = ReturnType<typeof simulateWifi>;

export function simulateWifi(
  { log }: PhoneSurroundings,
  state: WifiState & { permissions: { location: PermissionAnswer }; waiting: { hotspot: boolean } },
) {
  let homeSsid = state.ssid!;
  /** The app's one request to the system: for a network that it joins, or for whichever Wi-Fi is there. */
  let networkRequest: { joins: boolean; granted: boolean } | undefined;

  const endRequest = () => {
    if (networkRequest?.joins && networkRequest.granted) state.ssid = homeSsid;
    networkRequest = undefined;
  };
  const requestNetwork = async (joins: boolean, ms: number, isFound: () => boolean) => {
    endRequest();
    const request = { joins, granted: false };
    networkRequest = request;
    await wait(ms, null, { ref: false });
    if (networkRequest !== request || !isFound()) throw new Error('Network not found or refused');
    request.granted = true;
  };
  const isBound = () => state.system !== 'iphone' && Boolean(networkRequest?.granted);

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
      const isFailing = state.wifi.failingJoins > 0;
      if (isFailing) state.wifi.failingJoins--;
      const isCorrect = ssid === HOTSPOT && password === settings.hotspotFactoryPassword;
      await requestNetwork(true, 300, () => isCorrect && !isFailing && state.waiting.hotspot);
      state.ssid = ssid;
      return null;
    },
    'wifi.bind': async () => {
      log({ kind: 'wifi', op: 'bind' });
      if (state.system !== 'iphone') await requestNetwork(false, 50, () => state.ssid !== null);
      return null;
    },
    'wifi.leave': () => {
      log({ kind: 'wifi', op: 'leave' });
      endRequest();
      return null;
    },
    'wifi.openSettings': () => {
      log({ kind: 'settings', page: 'network' });
      return null;
    },
  };

  return {
    answers,
    isBound,
    /** Android sends nothing into a network without internet unless the app insists. */
    canReachHotspot: () => state.ssid === HOTSPOT && (state.system === 'iphone' || isBound()),
    /** Whether the router at home lets a module in. */
    acceptsCredentials: (ssid: unknown, password: unknown) =>
      ssid === homeSsid && typeof password === 'string' && password === (state.wifi.password ?? password),
    removeHotspot() {
      if (state.ssid !== HOTSPOT) return;
      state.ssid = homeSsid;
      if (networkRequest?.joins) networkRequest = undefined;
    },
    /** The user has chosen a network in the phone's settings; any but the hotspot is home from now on. */
    onChangedByUser() {
      if (networkRequest?.joins && networkRequest.granted) networkRequest = undefined;
      if (state.ssid !== null && state.ssid !== HOTSPOT) homeSsid = state.ssid;
    },
  };
}
