/** The route parameters that the screens for adding a device pass on to each other. */
import type { UserDeviceClassify } from '../../accounts/categories';

// The values of `tianJiaSheBeiModel`.
/** The app sends the Wi-Fi settings to the device by ESP-Touch. Adding a device over Bluetooth also uses this value. */
export const touchMode = 1;
/** The phone joins the device's own hotspot and sends it the Wi-Fi settings there. */
export const compatibilityMode = 2;

export interface AddingParams {
  /** How the device is added: `touchMode` or `compatibilityMode`. */
  tianJiaSheBeiModel: number;
  /** Makes the device list show this category. */
  returnData: ((category: UserDeviceClassify) => unknown) | null;
}

/** The network that the device will join. Never log the password or put it into an error message. */
export interface NetworkParams extends AddingParams {
  wifiSSID: string;
  wifiPassword: string;
  /**
   * Keeps the typed name and category of the device. If the user goes back to the Wi-Fi form and continues again, the
   * next screen restores them.
   */
  naming?: { state?: object };
}

/** The unchecked values of a module's reply to the product query. */
export interface ProductParams {
  macAddress: unknown;
  childModel: unknown;
}
