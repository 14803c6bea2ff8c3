/** What the back end says of one device that is bound to the account or shared with it, and what the app makes of it. */
import type { RouteName } from '../navigation/routes';
import type { ScreenNavigation } from '../navigation/Screen';
import { type Fields, asOptionalNumber, asOptionalText, parseRecords, asText } from '../shell/backEnd/records';
import { settings } from '../shell/settings';

export interface DeviceRecord {
  /** The binding of this user to this device: requests about the device carry it. */
  businessId: string;
  /** Hex pairs joined by ":"; every topic of the device is made from it. A channel adds "_" and its number from 1. */
  macAddress: string;
  nickName: string;
  /** The route that opens the device's screen. */
  controllerURL: string;
  productClassifyBusinessId: string;
  productBusinessId: string;
  /** 1 when `childDevices` holds channels. */
  isHaveChild?: number;
  childDevices?: DeviceRecord[];
  /** True when another account shares the device with this one. */
  share?: boolean;
  shareUserPhone?: string;
  /** Bus address of a power supply behind a master unit. */
  deviceAddress?: number;
  /** Latest firmware of the Wi-Fi module, and where to load it from. */
  guJianBanBen?: string;
  guJianDownLoadUrl?: string;
  guJianVersion?: string;
}

const fields: Fields<DeviceRecord> = {
  businessId: asText,
  macAddress: asText,
  nickName: asText,
  controllerURL: asText,
  productClassifyBusinessId: asText,
  productBusinessId: asText,
  isHaveChild: asOptionalNumber,
  childDevices: list => (Array.isArray(list) ? parseDevices(list) : undefined),
  share: value => (value === undefined ? undefined : Boolean(value)),
  shareUserPhone: asOptionalText,
  deviceAddress: asOptionalNumber,
  guJianBanBen: asOptionalText,
  guJianDownLoadUrl: asOptionalText,
  guJianVersion: asOptionalText,
};

/** The records in an answer of the back end. */
export const parseDevices = (result: unknown): DeviceRecord[] => parseRecords(result, fields);

/** What the list hands to a device's screen. */
export interface DeviceParams {
  shebeiValue: DeviceRecord;
  /** Some screens show it above the device's name; the list hands over the empty text. */
  fname: string;
  title: string;
  /** The header's button, once the screen has put it there. */
  navigateCaoZuoPress: () => void;
}

/** Classes of products that the app treats each in its own way, in the order in which a record is compared. */
const classes = [
  'relaySwitchClassId',
  'motorControllerClassId',
  'thSensorClassId',
  'thermostatClassId',
  'thermostatV2ClassId',
  'thermostatV2bClassId',
  'multiChannelClassId',
  'powerSupplyClassId',
  'acPowerMeterClassId',
  'timeClockClassId',
  'pwmGeneratorClassId',
  'pwmGeneratorBClassId',
  'weatherClockClassId',
  'heatingPadClassId',
] as const;
/** "speaker": a Bluetooth speaker that only this phone knows. */
export type DeviceClass = (typeof classes)[number] | 'speaker';

const { products } = settings;
const byId = new Map([...classes].reverse().map(name => [products[name], name]));
export const speakerProduct = 'blue-device-product';

/** Nothing for a product that this app is too old for. */
export const deviceClassOf = (record: DeviceRecord): DeviceClass | undefined =>
  byId.get(record.productClassifyBusinessId) ?? (record.productBusinessId === speakerProduct ? 'speaker' : undefined);

/** Opens the screen that the back end chose for the product. */
export function openDevice(navigation: ScreenNavigation, record: DeviceRecord): void {
  if (deviceClassOf(record) === 'speaker')
    return navigation.navigate('BlueYinXiangScreen', { lianJieMAC: record.businessId });
  const params = { shebeiValue: record, fname: '', title: record.nickName } satisfies Partial<DeviceParams>;
  navigation.navigate(record.controllerURL as RouteName, params);
}
