/** The phone's own page for its radios; in a browser the sandbox notes that it was opened. */
import { askPhone } from '../phoneSocket';

/** Returns at once: the app reads the new state when the user is back. */
export type OpenNetworkSettings = (radio: 'wifi' | 'bluetooth') => void;

export const openNetworkSettings: OpenNetworkSettings = () =>
  void askPhone('wifi.openSettings', {}).catch((error: unknown) => console.log('network settings', error));
