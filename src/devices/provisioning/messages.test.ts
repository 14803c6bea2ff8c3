import { expect, test, vi } from 'vitest';

import { http } from '../../platform/network/http';
import { BleModuleYinXiang } from '../../shell/links/ble';
import { globals } from '../../shell/globals';
import { testBroker } from '../../testing/desk';
import { testBluetooth } from '../../testing/radios';
import { BluetoothRun } from './bluetooth/BluetoothRun';
import { BarCodeStep } from './code/BarCodeStep';
import { sendCredentials } from './hotspot/exchange';
import { pass, testAdding } from '../../testing/adding';

const odd = String.raw`a"b'c\灯`;

async function overBluetooth(childModel: unknown) {
  const desk = testAdding();
  testBroker();
  const radio = testBluetooth(BleModuleYinXiang);
  radio.links.add((BleModuleYinXiang.peripheralId = 'm'));
  const params = { macAddress: '0A:1B:2C:3D:4E:5F', childModel, wifiSSID: odd, wifiPassword: `${odd}\n` };
  const { screen } = await desk.open(BluetoothRun, params);
  screen.naming.state.tianJiaSheBeiMingCheng = odd;
  screen.start();
  globals.LanYaPeiDui = 1;
  await pass(300);
  return { frame: radio.written[0]?.[1], text: desk.registered()[0] };
}

async function byCode() {
  const desk = testAdding();
  const { screen } = await desk.open(BarCodeStep);
  for (const data of ['A4:C1', 'a second code']) screen.onBarCodeRead({ type: 'qr', data });
  screen.naming.state.tianJiaSheBeiMingCheng = odd;
  screen.confirm();
  await pass();
  return desk.registered()[0];
}

async function category(Class: typeof BarCodeStep | typeof BluetoothRun) {
  const desk = testAdding();
  const { naming } = (await desk.open<BarCodeStep | BluetoothRun>(Class)).screen;
  naming.newCategory.state.xinJianSheBeiMingCheng = odd;
  await naming.newCategory.tianJiaXinFenLei();
  return desk.backEnd.asked.at(-1)?.text;
}

async function hotspot() {
  const request = vi.spyOn(http, 'request').mockRejectedValue(new Error());
  await sendCredentials(odd, 'p &+%(~)');
  return request.mock.calls[0]?.[0].url;
}

const single = (children: string) =>
  String.raw`{userClassifyBusinessId:'c2',productCode:'',${children}nickName:'a"b\'c\\灯',macAddress:'0A1B2C3D4E5F',}`;
const registration = (models: unknown) => async () => (await overBluetooth(models)).text;

// prettier-ignore
test.each([
  ['a registration', byCode, String.raw`{userClassifyBusinessId:"c2",productCode:"",nickName:"a\"b'c\\灯",macAddress:"A4:C1",}`],
  ['one over Bluetooth', registration(undefined), single('')],
  ['with models', registration(['X', "Y'"]), single(String.raw`childDevices:[{productCode:'X'},{productCode:'Y\''}],`)],
  ['with an empty list of them', registration([]), single('childDevices:[],')],
  ['with models that are no list', registration('XY'), single('')],
  ['a category', () => category(BarCodeStep), String.raw`{name:"a\"b'c\\灯"}`],
  ['one over Bluetooth', () => category(BluetoothRun), String.raw`{name:'a"b\'c\\灯'}`],
  ['the frame, in a Berlin winter', async () => (await overBluetooth([])).frame, String.raw`{"method":"wificfg","param":{"ssid":"a\"b'c\\灯","password":"a\"b'c\\灯\n","utc":15,"city":","},"time":1}`],
  ['the request to the hotspot', hotspot, "http://192.168.0.1/config?a=%7B%22wifi_ssid%22%3A%22a%5C%22b'c%5C%5C%E7%81%AF%22%2C%22wifi_password%22%3A%22p%20%26%2B%25(~)%22%7D"],
])('%s goes out to the byte', async (_, send, text) => {
  expect(await send()).toBe(text);
});
