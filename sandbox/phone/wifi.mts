/**
 * The Wi-Fi of the simulated phone. There are two networks: the home network, and the hotspot of a new module.
 */
import { setTimeout as wait } from 'node:timers/promises';

import type { HotspotFlow, PermissionAnswer } from '../../src/platform/phoneProtocol.ts';
import { settings } from '../../src/shell/settings.ts';
import type { CallHandlers, PhoneContext } from './types.mts';

export const HOTSPOT_SSID = 'RavidoriVuzered';

export interface WifiState {
  /** The name of the network to which the phone is connected. Null if the phone isn't connected to Wi-Fi. */
  ssid: string | null;
  band: '2.4' | '5';
  system: HotspotFlow;
  wifi: {
    /** The password of the home network. If this is null, the network accepts any password. */
    password: string | null;
    /**
     * True hides the name of the network from the app. If this is a text, the app gets the text instead of the name.
     */
    hidden: boolean | string;
    /** How many of the app's next attempts to join a network will fail. */
    failingJoins: number;
    /**
     * Whether the app may use the local network. If this is false, all its requests to devices there fail, as on an
     * iPhone that still asks the user for this permission.
     */
    localNetwork: boolean;
  };
}

export type Wifi = ReturnType<typeof simulateWifi>;

export function simulateWifi(
  { log }: PhoneContext,
  state: WifiState & {
    position: boolean;
    permissions: { location: PermissionAnswer };
    waiting: { hotspot: boolean };
  },
) {
  let homeSsid = state.ssid!;
  /**
   * The current network request of the app. If `joins` is true, the phone joins another network. Otherwise, the request
   * binds the app's traffic to the Wi-Fi network to which the phone is already connected. A new request replaces the
   * current one.
   */
  let networkRequest: { joins: boolean; granted: boolean } | undefined;
  /** Whether the phone has joined its network because the app requested it. */
  const hasAppJoined = () => Boolean(networkRequest?.joins && networkRequest.granted);

  /**
   * Ends the current network request of the app. If the phone has joined a network because of this request, it returns
   * to the home network.
   */
  const endNetworkRequest = () => {
    if (hasAppJoined()) state.ssid = homeSsid;
    networkRequest = undefined;
  };
  /** Resolves when the request is granted. Throws if the network isn't found, or another request replaces this one. */
  const requestNetwork = async (options: { joins: boolean; duration: number; isFound: () => boolean }) => {
    const { joins, duration, isFound } = options;
    endNetworkRequest();
    const request = { joins, granted: false };
    networkRequest = request;
    await wait(duration, null, { ref: false });
    if (networkRequest !== request || !isFound()) throw new Error('Network not found or refused');
    request.granted = true;
  };
  const isBound = () => state.system !== 'iphone' && Boolean(networkRequest?.granted);

  /**
   * Returns the network name that the phone's system shows to the app. Null if the system hides the name. An iPhone
   * always shows the name of a network that the app has joined.
   */
  const getVisibleSsid = () => {
    const { hidden } = state.wifi;
    if (state.system === 'iphone' && hasAppJoined()) return state.ssid;
    if (hidden === true) return null;
    if (hidden) return hidden;
    return state.position && state.permissions.location === 'granted' ? state.ssid : null;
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
      const isFound = () => isCorrect && !isFailing && state.waiting.hotspot;
      await requestNetwork({ joins: true, duration: 300, isFound });
      state.ssid = ssid;
      return null;
    },
    'wifi.bind': async () => {
      log({ kind: 'wifi', op: 'bind' });
      // An iPhone needs no binding.
      if (state.system === 'iphone') return null;
      await requestNetwork({ joins: false, duration: 50, isFound: () => state.ssid !== null });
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
    /**
     * Whether the app can reach the new module in its hotspot. The hotspot has no internet access. Android only sends
     * the app's traffic to such a network after the app has joined the network or has bound its traffic to it.
     */
    canReachHotspot: () => state.ssid === HOTSPOT_SSID && (state.system === 'iphone' || isBound()),
    /** Whether a module can join the home network with this name and password. */
    acceptsCredentials(ssid: unknown, password: unknown) {
      if (ssid !== homeSsid || typeof password !== 'string') return false;
      return state.wifi.password === null || state.wifi.password === password;
    },
    /**
     * Call this when the module turns its hotspot off. The phone then returns to the home network. Android does this
     * only after the app has ended the network request with which the phone had joined the hotspot.
     */
    removeHotspot() {
      if (state.ssid !== HOTSPOT_SSID) return;
      if (state.system === 'android' && hasAppJoined()) {
        state.ssid = null;
        return;
      }
      state.ssid = homeSsid;
      if (networkRequest?.joins) networkRequest = undefined;
    },
    /**
     * Call this after the user has chosen a network in the phone's settings. Any network except the hotspot becomes the
     * new home network.
     */
    onNetworkChosenByUser() {
      if (hasAppJoined()) networkRequest = undefined;
      if (state.ssid !== null && state.ssid !== HOTSPOT_SSID) homeSsid = state.ssid;
    },
  };
}
