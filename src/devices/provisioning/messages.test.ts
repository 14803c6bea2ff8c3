import { expect, test, vi } from 'vitest';

import { http } from '../../platform/network/http';
import { BleModuleYinXiang } from '../../shell/links/BleModule';
import { globals } from '../../shell/globals';
import { mockBroker } from '../../testing/mocks';
import { mockBluetooth } from '../../testing/radios';
import { BluetoothRun } from './bluetooth/BluetoothRun';
import { BarCodeStep } from './code/BarCodeStep';
import { sendCredentials } from './hotspot/exchange';
import { advanceTime, setUpAddingTest } from '../../testing/adding';

const specialCharacters = String.raw`a"b'c\灯`;

async function registerOverBluetooth(childModel: unknown) {
  const mocks = setUpAddingTest();
  mockBroker();
  const radio = mockBluetooth(BleModuleYinXiang);
  radio.links.add((BleModuleYinXiang.peripheralId = 'm'));
  const params = {
    macAddress: '0A:1B:2C:3D:4E:5F',
    childModel,
    wifiSSID: specialCharacters,
    wifiPassword: `${specialCharacters}\n`,
  };
  const { screen } = await mocks.open(BluetoothRun, params);
  screen.naming.state.tianJiaSheBeiMingCheng = specialCharacters;
  screen.start();
  globals.LanYaPeiDui = 1;
  await advanceTime(300);
  return { frame: radio.writes[0]?.[1], text: mocks.registrationTexts()[0] };
}

async function registerByBarCode() {
  const mocks = setUpAddingTest();
  const { screen } = await mocks.open(BarCodeStep);
  for (const data of ['A4:C1', 'a second code']) screen.onBarCodeRead({ type: 'qr', data });
  screen.naming.state.tianJiaSheBeiMingCheng = specialCharacters;
  screen.confirm();
  await advanceTime();
  return mocks.registrationTexts()[0];
}

async function createCategory(Class: typeof BarCodeStep | typeof BluetoothRun) {
  const mocks = setUpAddingTest();
  const { naming } = (await mocks.open<BarCodeStep | BluetoothRun>(Class)).screen;
  naming.newCategory.state.xinJianSheBeiMingCheng = specialCharacters;
  await naming.newCategory.tianJiaXinFenLei();
  return mocks.backEnd.requests.at(-1)?.text;
}

async function requestHotspot() {
  const request = vi.spyOn(http, 'request').mockRejectedValue(new Error());
  await sendCredentials(specialCharacters, 'p &+%(~)');
  return request.mock.calls[0]?.[0].url;
}

const bluetoothRegistration = (children: string) =>
  String.raw`{userClassifyBusinessId:'c2',productCode:'',${children}nickName:'a"b\'c\\灯',macAddress:'0A1B2C3D4E5F',}`;
const registerModels = (models: unknown) => async () => (await registerOverBluetooth(models)).text;

// prettier-ignore
test.each([
  ['a registration', registerByBarCode, String.raw`{userClassifyBusinessId:"c2",productCode:"",nickName:"a\"b'c\\灯",macAddress:"A4:C1",}`],
  ['one over Bluetooth', registerModels(undefined), bluetoothRegistration('')],
  ['with models', registerModels(['X', "Y'"]), bluetoothRegistration(String.raw`childDevices:[{productCode:'X'},{productCode:'Y\''}],`)],
  ['with an empty list of them', registerModels([]), bluetoothRegistration('childDevices:[],')],
  ['with models that are no list', registerModels('XY'), bluetoothRegistration('')],
  ['a category', () => createCategory(BarCodeStep), String.raw`{name:"a\"b'c\\灯"}`],
  ['one over Bluetooth', () => createCategory(BluetoothRun), String.raw`{name:'a"b\'c\\灯'}`],
  ['the frame, in a Berlin winter', async () => (await registerOverBluetooth([])).frame, String.raw`{"method":"wificfg","param":{"ssid":"a\"b'c\\灯","password":"a\"b'c\\灯\n","utc":15,"city":","},"time":1}`],
  ['the request to the hotspot', requestHotspot, "http://192.168.0.1/config?a=%7B%22wifi_ssid%22%3A%22a%5C%22b'c%5C%5C%E7%81%AF%22%2C%22wifi_password%22%3A%22p%20%26%2B%25(~)%22%7D"],
])('%s goes out to the byte', async (_, send, text) => {
  expect(await send()).toBe(text);
});
