/** The options of each settings page for thermostats that report their settings in the status array. */
import type { RouteName } from '../../../navigation/routes';
import { type ProductInfoOptions, thermostatProductOptions } from '../../kit/settings/ProductInfo';

export type RowName =
  | 'wifi'
  | 'model'
  | 'firmware'
  | 'ip'
  | 'unit'
  | 'led'
  | 'mode'
  /** The switch for the device's notices, and one for each channel through which the back end sends them. */
  | 'notices'
  /**
   * Only the switch for the device's notices. A tap on the row's name changes the notices of the Wi-Fi module instead.
   */
  | 'wechat'
  | 'log'
  | 'frequency'
  | 'records'
  | 'share';

export interface SettingsPageOptions {
  /**
   * Whether the page queries the status. Otherwise, it shows the status from the route parameters until the next
   * report.
   */
  requestsStatus: boolean;
  product: ProductInfoOptions;
  /** Whether the model and the firmware are at the positions in `statusPositions.thermostat.supplyLayout`. */
  usesSupplyPositions?: true;
  /** Whether an upgrade of the Wi-Fi module only ends when the module reports its result, not when it comes online. */
  waitsForResult?: true;
  /** The rows below the device's name. */
  productRows: RowName[];
  /** The rows of each card. */
  settingCards: RowName[][];
  /** The values that the device uses for automatic and manual mode. */
  modeValues: readonly [string, string];
  logRoute: RouteName;
  recordsRoute: RouteName;
  /** The unit for the screen with the cloud records. By default, it is the device's unit. */
  recordsUnit?: 'C';
  deletable: boolean;
  /** Emitted when the page closes, so that the device's screen reloads its data. */
  closeEvent?: 'refWenDuParam' | 'refDianYuanParam';
}

const thermostat: SettingsPageOptions = {
  requestsStatus: true,
  product: thermostatProductOptions,
  productRows: ['wifi', 'model', 'firmware', 'ip'],
  settingCards: [['unit', 'led', 'mode'], ['log', 'frequency', 'records', 'share'], ['notices']],
  modeValues: ['A', 'M'],
  logRoute: 'SheBeiCaoZuoJiDianQiRiZhiScreen',
  recordsRoute: 'SheBeiCaoZuoWenDu01RiZhiScreen',
  deletable: true,
  closeEvent: 'refWenDuParam',
};

/** The options that `page03` and `page04` have in common. These pages resemble the settings page of power supplies. */
const supplyStylePage: SettingsPageOptions = {
  ...thermostat,
  requestsStatus: false,
  product: { ...thermostatProductOptions, validFirmwareCodes: 'every' },
  usesSupplyPositions: true,
  productRows: ['wifi', 'model', 'firmware'],
};

export const pages = {
  thermostat,
  level: {
    ...thermostat,
    productRows: ['wifi', 'model', 'firmware'],
    settingCards: [['led', 'mode'], ['log', 'frequency', 'records', 'share'], ['notices']],
    logRoute: 'SheBeiCaoZuoJiDianQiRiZhiYeWeiDingZhiScreen',
    recordsRoute: 'SheBeiCaoZuoWenDu01RiZhiYeWeiDingZhiScreen',
  },
  hygrostat: {
    ...thermostat,
    productRows: [],
    settingCards: [['mode'], ['log', 'frequency', 'records', 'share'], ['notices']],
    modeValues: ['0', '1'],
    deletable: false,
  },
  page03: {
    ...supplyStylePage,
    waitsForResult: true,
    settingCards: [['unit', 'led', 'mode'], ['wechat'], ['log', 'frequency', 'records', 'share']],
    closeEvent: 'refDianYuanParam',
  },
  page04: {
    ...supplyStylePage,
    product: { ...supplyStylePage.product, hidesUnknownFirmware: true },
    settingCards: [['frequency', 'records', 'share'], ['notices']],
    recordsUnit: 'C',
    closeEvent: undefined,
  },
} satisfies Record<string, SettingsPageOptions>;
