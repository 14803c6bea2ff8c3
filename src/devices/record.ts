/** A device of the user as the back end describes it, and the screen that belongs to it. */
import type { RouteName } from '../navigation/routes';
import type { ScreenNavigation } from '../navigation/Screen';
import { type FieldParsers, asOptionalNumber, asOptionalText, parseRecords, asText } from '../shell/backEnd/records';
import { settings } from '../shell/settings';

export interface DeviceRecord {
  /** The id of the device for this user. Requests about the device contain it. */
  businessId: string;
  /**
   * Hexadecimal bytes, separated by ":". All topics of the device contain it. For a channel of the device, "_" and the
   * channel's number (from 1) are appended.
   */
  macAddress: string;
  nickName: string;
  /** The route of the device's screen. */
  controllerURL: string;
  productClassifyBusinessId: string;
  productBusinessId: string;
  /** 1 if the device has channels, which are in `childDevices`. */
  isHaveChild?: number;
  childDevices?: DeviceRecord[];
  /** Whether another account shares the device with this one. */
  share?: boolean;
  /** The account that owns a shared device. */
  shareUserPhone?: string;
  /** The bus address of a power supply behind a master. */
  deviceAddress?: number;
  /** The latest firmware version of the Wi-Fi module. */
  guJianBanBen?: string;
  /** The URL of the latest firmware for the Wi-Fi module. */
  guJianDownLoadUrl?: string;
  /** The current firmware version of the Wi-Fi module. Most screens use the version that the device reports instead. */
  guJianVersion?: string;
}

const deviceFieldParsers: FieldParsers<DeviceRecord> = {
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

export const parseDevices = (result: unknown): DeviceRecord[] => parseRecords(result, deviceFieldParsers);

/** The route parameters of a device's screen. */
export interface DeviceParams {
  /** The device. */
  shebeiValue: DeviceRecord;
  /** The category, which some screens show above the device's name. The device list passes an empty text. */
  fname: string;
  title: string;
  /** Runs when the user taps the button in the header. The screen sets this parameter. */
  navigateCaoZuoPress: () => void;
}

/** The product classes that the app knows. If two have the same id in the settings, the first one counts. */
const deviceClasses = [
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
/** "speaker" is a Bluetooth speaker. Speakers are stored on the phone, not in the back end. */
export type DeviceClass = (typeof deviceClasses)[number] | 'speaker';

const { products } = settings;
// Reversed, so that the first class with an id counts: a later entry of a `Map` replaces an earlier one.
const classesById = new Map([...deviceClasses].reverse().map(name => [products[name], name]));
export const speakerProductId = 'blue-device-product';

/** Returns `undefined` for products that this version of the app doesn't know. */
export const findDeviceClass = (record: DeviceRecord): DeviceClass | undefined =>
  classesById.get(record.productClassifyBusinessId) ??
  (record.productBusinessId === speakerProductId ? 'speaker' : undefined);

export function openDeviceScreen(navigation: ScreenNavigation, record: DeviceRecord): void {
  if (findDeviceClass(record) === 'speaker')
    return navigation.navigate((record.controllerURL || 'BlueYinXiangScreen') as RouteName, {
      lianJieMAC: record.businessId,
    });
  const params = { shebeiValue: record, fname: '', title: record.nickName } satisfies Partial<DeviceParams>;
  navigation.navigate(record.controllerURL as RouteName, params);
}
