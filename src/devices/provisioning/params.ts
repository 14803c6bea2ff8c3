/** What the screens of adding a device hand on to each other. */
import type { UserDeviceClassify } from '../../accounts/categories';

export const touchMode = 1;
/** Through the device's own hotspot. Bluetooth counts as Touch. */
export const compatibilityMode = 2;

export interface AddingParams {
  tianJiaSheBeiModel: number;
  /** The device list shows this category. */
  returnData: ((category: UserDeviceClassify) => unknown) | null;
}

/** The network that the device is to join. The password must reach no log and no error text. */
export interface NetworkParams extends AddingParams {
  wifiSSID: string;
  wifiPassword: string;
  /** Holds the device's name and category for whoever goes back to the network and on again. */
  naming?: { state?: object };
}

/** A module's answer to the product query, as it came. */
export interface ProductParams {
  macAddress: unknown;
  childModel: unknown;
}
