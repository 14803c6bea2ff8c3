/**
 * The simulated phone's Wi-Fi: the home network, the hotspot of a new module, and which of them the app's traffic uses.
 */
import { setTimeout as wait } from 'node:timers/promises';

import type { HotspotFlow, PermissionAnswer } from '../../src/platform/phoneProtocol.ts';
import { settings } from '../../src/shell/settings.ts';
import type { CallHandlers, PhoneContext } from './types.mts';

export const HOTSPOT_SSID = 'RavidoriVuzered';

export interface WifiState {
  /** The network that the phone is connected to. Null means no Wi-Fi, and so no local network. */
  ssid: string | null;
  band: '2.4' | '5';
  system: HotspotFlow;
  wifi: {
    /** The password of the home network. Null accepts any password. */
    password: string | null;
    /** True if the system hides the network's name from the app. If a text is given, the app gets this text instead. */
    hidden: boolean | string;
    /** How many of the next attempts to join a network fail. */
    failingJoins: number;
  };
}

export type Wifi = ReturnType<typeof simulateWifi>;

export function simulateWifi(
  { log }: PhoneContext,
  state: WifiState & { permissions: { location: PermissionAnswer }; waiting: { hotspot: boolean } },
) {
  let homeSsid = state.ssid!;
  /**
   * The app's only network request. It either joins a network (`joins`), or binds the app's traffic to the Wi-Fi that
   * the phone already uses.
   */
  let networkRequest: { joins: boolean; granted: boolean } | undefined;

  const endNetworkRequest = () => {
    if (networkRequest?.joins && networkRequest.granted) state.ssid = homeSsid;
    networkRequest = undefined;
  };
  const requestNetwork = async (joins: boolean, ms: number, isFound: () => boolean) => {
    endNetworkRequest();
    const request = { joins, granted: false };
    networkRequest = request;
    await wait(ms, null, { ref: false });
    if (networkRequest !== request || !isFound()) throw new Error('Network not found or refused');
    request.granted = true;
  };
  const isBound = () => state.system !== 'iphone' && Boolean(networkRequest?.granted);

  /** Returns the network's name as the system reports it to the app, or null if the system hides it. */
  const getVisibleSsid = () => {
    const { hidden } = state.wifi;
    if (hidden === true) return null;
    if (hidden) return hidden;
    return state.permissions.location === 'granted' ? state.ssid : null;
  };
  const getVisibleBand = () => {
    if (state.system === 'iphone') return null;
    return state.ssid === HOTSPOT_SSID ? '2.4' : state.band;
  };

  const handlers: CallHandlers<'wifi'> = {
    'wifi.current': () => {
      if (state.ssid === null) return { ssid: null, band: null };
      return { ssid: getVisibleSsid(), band: getVisibleBand() };
    },
    'wifi.hotspotFlow': () => state.system,
    'wifi.join': async ({ ssid, password }) => {
      log({ kind: 'wifi', op: 'join', ssid });
      if (state.system === 'oldAndroid') throw new Error('Joining a network needs Android 10');
      const isFailing = state.wifi.failingJoins > 0;
      if (isFailing) state.wifi.failingJoins--;
      const isCorrect = ssid === HOTSPOT_SSID && password === settings.hotspotFactoryPassword;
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
      endNetworkRequest();
      return null;
    },
    'wifi.openSettings': () => {
      log({ kind: 'settings', page: 'network' });
      return null;
    },
  };

  return {
    handlers,
    isBound,
    /** Android sends the app's traffic to a network without internet access only after the app has requested that. */
    canReachHotspot: () => state.ssid === HOTSPOT_SSID && (state.system === 'iphone' || isBound()),
    /** Whether a module can join the home network with this name and password. */
    acceptsCredentials(ssid: unknown, password: unknown) {
      if (ssid !== homeSsid || typeof password !== 'string') return false;
      return state.wifi.password === null || state.wifi.password === password;
    },
    /** Runs when the module turns its hotspot off. */
    removeHotspot() {
      if (state.ssid !== HOTSPOT_SSID) return;
      state.ssid = homeSsid;
      if (networkRequest?.joins) networkRequest = undefined;
    },
    /**
     * Runs after the user has chosen a network in the phone's settings. Unless it is the hotspot, it becomes the home
     * network.
     */
    onNetworkChosenByUser() {
      if (networkRequest?.joins && networkRequest.granted) networkRequest = undefined;
      if (state.ssid !== null && state.ssid !== HOTSPOT_SSID) homeSsid = state.ssid;
    },
  };
}
