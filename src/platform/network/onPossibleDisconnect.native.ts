/** The moments after which a connection may be dead without having closed: another network, or the app back in sight. */
import { appInBackground } from '../appState';
import type { onPossibleDisconnect as inBrowser } from './onPossibleDisconnect';
import { NetInfo } from './netInfo';

export const onPossibleDisconnect = (listener => {
  appInBackground.onChange(isInBackground => isInBackground || listener());
  let previousNetwork: string | undefined;
  // Phones also tell of every change in a network's strength.
  NetInfo.addEventListener(({ type, isConnected, details }) => {
    const { ipAddress, ssid } = (details ?? {}) as { ipAddress?: string | null; ssid?: string | null };
    const currentNetwork = [type, isConnected, ipAddress, ssid].join();
    if (previousNetwork !== undefined && currentNetwork !== previousNetwork) listener();
    previousNetwork = currentNetwork;
  });
}) satisfies typeof inBrowser;
