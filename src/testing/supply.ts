/** Setup for the tests of a supply's subpages. */
import { BleModuleDianYuan } from '../shell/links/BleModule';
import { openDeviceScreen } from './mocks';
import { mockBluetooth } from './radios';
import { SecondGenerationSupply } from '../devices/power/supply/SecondGenerationSupply';

export const mac = 'A4:CF:12:34:56:7B';

/** The positions of two values in the status of a supply. */
const statusPositions = { model: 32, firmware: 33 };
/** Creates the status of a supply whose other values are 0. */
export const createSupplyStatus = (model: number) =>
  Object.assign(Array<number>(41).fill(0), { [statusPositions.model]: model, [statusPositions.firmware]: 109 });

/** Replaces the current time in a command by "T". */
export const replaceTime = (text: string) => text.replace(`"time":${Math.trunc(Date.now() / 1000)}}`, '"time":T}');

/** Opens the supply's own screen, which is below its subpages. */
export const openSupplyScreen = () => openDeviceScreen(SecondGenerationSupply, { macAddress: mac });

/** Mocks a radio that is already connected to the module "id". */
export function mockConnectedRadio() {
  const radio = mockBluetooth();
  radio.links.add('id');
  BleModuleDianYuan.peripheralId = 'id';
  return radio;
}
