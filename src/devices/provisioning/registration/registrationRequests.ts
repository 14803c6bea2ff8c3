/**
 * Requests to the back end while the user adds a device. None of them opens the sign-in screen if the login has
 * expired.
 */
import type { UserDeviceClassify } from '../../../accounts/categories';
import type { Screen } from '../../../navigation/Screen';
import { reloadDeviceList } from '../../../shell/events';
import type { ApiResult, Endpoint } from '../../../shell/backEnd/rest';
import type { AddingParams } from '../params';

/** The quotes in the request text: single for devices that are added over Bluetooth, double for all others. */
export type Quote = '"' | "'";

export interface NewDevice {
  /** The id of its category. */
  fenLeiNumber: string;
  nickName: string;
  macAddress: string;
  /** Product codes of the devices behind the module. Only modules that are added over Bluetooth report them. */
  models?: readonly string[];
}

const quoteText = (text: string, quote: Quote): string =>
  quote + text.replace(new RegExp(`[\\\\${quote}]`, 'g'), '\\$&') + quote;

function formatRegistration({ fenLeiNumber, nickName, macAddress, models }: NewDevice, quote: Quote): string {
  const q = (text: string) => quoteText(text, quote);
  const codes = models?.map(model => `{productCode:${q(model)}}`);
  const children = codes ? `childDevices:[${codes.join(',')}],` : '';
  return `{userClassifyBusinessId:${q(fenLeiNumber)},productCode:${q('')},${children}nickName:${q(nickName)},macAddress:${q(macAddress)},}`;
}

const createEndpoint = (name: string, text?: string): Endpoint => ({
  path: `/api/userDevice/${name}`,
  text,
  signInExpiryField: 'none',
});

/** Pass this to `showResult` with the response of `createUserDevice`. */
export const registrationEndpoint: Endpoint = { ...createEndpoint('createUserDevice'), isRepeatable: true };

/** Loads the categories that have room for another device. */
export const categoryListEndpoint = createEndpoint('getAllAddDeviceUserDeviceClassify');

export const createNewCategoryEndpoint = (name: string, quote: Quote): Endpoint =>
  createEndpoint('createUserDeviceClassify', `{name:${quoteText(name, quote)}}`);

/**
 * Registers a device. Resolves to the back end's response, which may be an error. Without a response, resolves to
 * `undefined`: repeat the registration then, because the device is already on the Wi-Fi. If it was registered before,
 * only its name and category change.
 *
 * The device list reloads when the screen closes. If the response arrives after that, the list reloads again.
 */
export async function createUserDevice(
  screen: Screen,
  device: NewDevice,
  quote: Quote,
): Promise<ApiResult | undefined> {
  const text = formatRegistration(device, quote);
  const releaseDisplay = screen.keepDisplayOn();
  const onAnswerAfterClose = ({ success }: ApiResult) => {
    if (success) reloadDeviceList();
  };
  const answer = await screen.sendRequest({ ...registrationEndpoint, text }, {}, { onAnswerAfterClose });
  releaseDisplay();
  return answer;
}

/**
 * Makes the device list show the new device's category. Does nothing without a category, because the list already shows
 * it.
 */
export async function showCategoryInDeviceList(
  { returnData }: Partial<AddingParams>,
  category?: UserDeviceClassify,
): Promise<void> {
  try {
    if (category) await returnData?.(category);
  } catch (error) {
    console.log('returnData', error);
  }
}
