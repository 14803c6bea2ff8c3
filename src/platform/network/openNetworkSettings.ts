/** Opens the system settings for Wi-Fi, Bluetooth or location. In a browser, the sandbox only records the call. */
import { callSimulatedPhone } from '../callSimulatedPhone';

/** Doesn't wait for the user. The app checks the new state when the user returns. */
export type OpenNetworkSettings = (page: 'wifi' | 'bluetooth' | 'location') => void;

export const openNetworkSettings: OpenNetworkSettings = () =>
  void callSimulatedPhone('wifi.openSettings', {}).catch((error: unknown) => console.log('network settings', error));
