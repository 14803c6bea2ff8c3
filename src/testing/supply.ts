/** What the tests of the pages above a supply's screen stand on. */
import { BleModuleDianYuan } from '../shell/links/ble';
import { openDevicePage } from './desk';
import { testBluetooth } from './radios';
import { IndexDianYuan02 } from '../devices/power/supply/IndexDianYuan02';

export const mac = 'A4:CF:12:34:56:7B';

export const statusOf = (model: number) => Object.assign(Array<number>(41).fill(0), { 32: model, 33: 109 });

/** With the time of this moment as T. */
export const timeless = (text: string) => text.replace(`"time":${Math.trunc(Date.now() / 1000)}}`, '"time":T}');

export const supplyBeneath = () => openDevicePage(IndexDianYuan02, { macAddress: mac });

/** A radio whose link to the module "id" is up already. */
export function linkedRadio() {
  const radio = testBluetooth();
  radio.links.add('id');
  BleModuleDianYuan.peripheralId = 'id';
  return radio;
}
