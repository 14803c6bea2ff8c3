/** What the back end is told while a device is added. None of these calls leads to the sign-in screen. */
import type { UserDeviceClassify } from '../../../accounts/categories';
import type { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import type { ApiResult, Endpoint } from '../../../shell/backEnd/rest';
import type { AddingParams } from '../params';

/** The way over Bluetooth writes single quotes, the others double ones. */
export type Quote = '"' | "'";

export interface NewDevice {
  fenLeiNumber: string;
  nickName: string;
  macAddress: string;
  /** Only a module that was found over Bluetooth names them. */
  models?: readonly string[];
}

const quoteText = (text: string, quote: Quote): string =>
  quote + text.replace(new RegExp(`[\\\\${quote}]`, 'g'), '\\$&') + quote;

function registrationText({ fenLeiNumber, nickName, macAddress, models }: NewDevice, quote: Quote): string {
  const q = (text: string) => quoteText(text, quote);
  const children = models ? `childDevices:[${models.map(model => `{productCode:${q(model)}}`).join(',')}],` : '';
  return `{userClassifyBusinessId:${q(fenLeiNumber)},productCode:${q('')},${children}nickName:${q(nickName)},macAddress:${q(macAddress)},}`;
}

const createEndpoint = (name: string, text?: string): Endpoint => ({
  path: `/api/userDevice/${name}`,
  text,
  signInExpiryField: 'never',
});

/** Those that have room for one more device. */
export const categoryListEndpoint = createEndpoint('getAllAddDeviceUserDeviceClassify');

export const newCategoryEndpoint = (name: string, quote: Quote): Endpoint =>
  createEndpoint('createUserDeviceClassify', `{name:${quoteText(name, quote)}}`);

/** Any answer, or nothing. If the user has left by then, the list has reloaded too early and is told once more. */
export const createUserDevice = (screen: Screen, device: NewDevice, quote: Quote): Promise<ApiResult | undefined> =>
  screen.sendRequest(createEndpoint('createUserDevice', registrationText(device, quote)), {}, lateAnswer => {
    if (lateAnswer.success) emit('refSheBeiFenLei');
  });

/** Lets the device list show the category that was picked on the way, if one was. */
export async function returnCategory(
  { returnData }: Partial<AddingParams>,
  category?: UserDeviceClassify,
): Promise<void> {
  try {
    if (category) await returnData?.(category);
  } catch (error) {
    console.log('returnData', error);
  }
}
