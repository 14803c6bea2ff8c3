/**
 * Runs a listener when a connection may be dead without having closed: after a change of the network, and when the app
 * returns from the background.
 */
import { appInBackground } from '../appState';
import type { onPossibleDisconnect as inBrowser } from './onPossibleDisconnect';
import { NetInfo } from './netInfo';

export const onPossibleDisconnect = (listener => {
  appInBackground.onChange(isInBackground => {
    if (!isInBackground) listener();
  });
  let previousNetwork: string | undefined;
  // Phones also report changes of the signal strength, so compare the network itself.
  NetInfo.addEventListener(({ type, isConnected, details }) => {
    const { ipAddress, ssid } = (details ?? {}) as { ipAddress?: string | null; ssid?: string | null };
    const currentNetwork = [type, isConnected, ipAddress, ssid].join();
    const hasChanged = previousNetwork !== undefined && currentNetwork !== previousNetwork;
    // Android also reports changes while the app is in the background. Reconnecting there would only drain the battery.
    if (hasChanged && !appInBackground.value) listener();
    previousNetwork = currentNetwork;
  });
}) satisfies typeof inBrowser;
