/** What the tests of the pages above a supply's screen stand on. */
import { BleModuleDianYuan } from '../shell/links/BleModule';
import { openDevicePage } from './mocks';
import { mockBluetooth } from './radios';
import { SecondGenerationSupply } from '../devices/power/supply/SecondGenerationSupply';

export const mac = 'A4:CF:12:34:56:7B';

export const createStatus = (model: number) => Object.assign(Array<number>(41).fill(0), { 32: model, 33: 109 });

/** With the time of this moment as T. */
export const withoutTime = (text: string) => text.replace(`"time":${Math.trunc(Date.now() / 1000)}}`, '"time":T}');

export const openSupplyBelow = () => openDevicePage(SecondGenerationSupply, { macAddress: mac });

/** A radio whose link to the module "id" is up already. */
export function mockConnectedRadio() {
  const radio = mockBluetooth();
  radio.links.add('id');
  BleModuleDianYuan.peripheralId = 'id';
  return radio;
}
