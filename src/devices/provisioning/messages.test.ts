import { expect, test, vi } from 'vitest';

import { http } from '../../platform/network/http';
import { BleModuleYinXiang } from '../../shell/links/BleModule';
import { globals } from '../../shell/globals';
import { mockBroker } from '../../testing/mocks';
import { mockBluetooth } from '../../testing/radios';
import { BluetoothSetup } from './bluetooth/BluetoothSetup';
import { BarCodeStep } from './code/BarCodeStep';
import { sendCredentials } from './hotspot/hotspotRequests';
import { setUpProvisioningTest } from '../../testing/provisioning';
import { advanceTime, flushPromises } from '../../testing/time';

const specialCharacters = String.raw`a"b'c\灯`;

async function registerOverBluetooth(childModel: unknown) {
  const mocks = setUpProvisioningTest();
  mockBroker();
  const radio = mockBluetooth(BleModuleYinXiang);
  BleModuleYinXiang.peripheralId = 'm';
  radio.links.add('m');
  const params = {
    macAddress: '0A:1B:2C:3D:4E:5F',
    childModel,
    wifiSSID: specialCharacters,
    wifiPassword: `${specialCharacters}\n`,
  };
  const { screen } = await mocks.open(BluetoothSetup, params);
  screen.naming.state.tianJiaSheBeiMingCheng = specialCharacters;
  screen.start();
  globals.LanYaPeiDui = 1;
  await advanceTime(300);
  return { frame: radio.writes[0]?.[1], text: mocks.registrationTexts()[0] };
}

async function registerByBarCode() {
  const mocks = setUpProvisioningTest();
  const { screen } = await mocks.open(BarCodeStep);
  for (const data of ['A4:C1', 'a second code']) screen.onBarCodeRead({ type: 'qr', data });
  screen.naming.state.tianJiaSheBeiMingCheng = specialCharacters;
  screen.registerScannedDevice();
  await flushPromises();
  return mocks.registrationTexts()[0];
}

async function createCategory(Class: typeof BarCodeStep | typeof BluetoothSetup) {
  const mocks = setUpProvisioningTest();
  const { naming } = (await mocks.open<BarCodeStep | BluetoothSetup>(Class)).screen;
  naming.newCategory.state.xinJianSheBeiMingCheng = specialCharacters;
  await naming.newCategory.tianJiaXinFenLei();
  return mocks.backEnd.requests.at(-1)?.text;
}

async function sendToHotspot() {
  const request = vi.spyOn(http, 'request').mockRejectedValue(new Error());
  await sendCredentials(specialCharacters, 'p &+%(~)');
  return request.mock.calls[0]?.[0].url;
}

const bluetoothRegistration = (children: string) =>
  String.raw`{userClassifyBusinessId:'c2',productCode:'',${children}nickName:'a"b\'c\\灯',macAddress:'0A1B2C3D4E5F',}`;
const registerWithModels = (models: unknown) => async () => (await registerOverBluetooth(models)).text;

// prettier-ignore
test.each([
  ['a registration by bar code', registerByBarCode, String.raw`{userClassifyBusinessId:"c2",productCode:"",nickName:"a\"b'c\\灯",macAddress:"A4:C1",}`],
  ['a registration over Bluetooth', registerWithModels(undefined), bluetoothRegistration('')],
  ['a registration with models', registerWithModels(['X', "Y'"]), bluetoothRegistration(String.raw`childDevices:[{productCode:'X'},{productCode:'Y\''}],`)],
  ['a registration with an empty list of models', registerWithModels([]), bluetoothRegistration('childDevices:[],')],
  ['a registration whose models are not a list', registerWithModels('XY'), bluetoothRegistration('')],
  ['a new category', () => createCategory(BarCodeStep), String.raw`{name:"a\"b'c\\灯"}`],
  ['a new category during a Bluetooth setup', () => createCategory(BluetoothSetup), String.raw`{name:'a"b\'c\\灯'}`],
  ['the Wi-Fi settings over Bluetooth, in the time zone of Berlin', async () => (await registerOverBluetooth([])).frame, String.raw`{"method":"wificfg","param":{"ssid":"a\"b'c\\灯","password":"a\"b'c\\灯\n","utc":15,"city":","},"time":1}`],
  ['the Wi-Fi settings for a module with a hotspot', sendToHotspot, "http://192.168.0.1/config?a=%7B%22wifi_ssid%22%3A%22a%5C%22b'c%5C%5C%E7%81%AF%22%2C%22wifi_password%22%3A%22p%20%26%2B%25(~)%22%7D"],
])('sends %s exactly as specified', async (_, send, text) => {
  expect(await send()).toBe(text);
});
