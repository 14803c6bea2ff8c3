/** The phone's own page for a radio or the location; in a browser the sandbox notes that it was opened. */
import { askPhone } from '../askPhone';

/** Returns at once: the app reads the new state when the user is back. */
export type OpenNetworkSettings = (page: 'wifi' | 'bluetooth' | 'location') => void;

export const openNetworkSettings: OpenNetworkSettings = () =>
  void askPhone('wifi.openSettings', {}).catch((error: unknown) => console.log('network settings', error));
