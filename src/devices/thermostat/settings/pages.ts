/** The settings pages of the thermostats that keep their settings in their status: one record for each. */
import type { RouteName } from '../../../navigation/routes';
import { type ProductInfoOptions, thermostatProduct } from '../../kit/settings/ProductInfo';

export type RowName =
  | 'wifi'
  | 'model'
  | 'firmware'
  | 'ip'
  | 'unit'
  | 'led'
  | 'mode'
  /** The device's notice flag with the back end's four channels. */
  | 'notices'
  /** The same flag in one row with the Wi-Fi module's. */
  | 'wechat'
  | 'log'
  | 'frequency'
  | 'records'
  | 'share';

export interface ThermostatPage {
  /** Asks for the status. Otherwise the one that was handed over stands until the device reports by itself. */
  requestsStatus: boolean;
  product: ProductInfoOptions;
  /** A status has the firmware's code where `likeSupplies` of `places` says. */
  usesSupplyPositions?: true;
  waitsForResult?: true;
  /** Below the name. */
  productRows: RowName[];
  /** Each list is a card. */
  settingCards: RowName[][];
  /** What the device calls automatic and manual. */
  modeValues: readonly [string, string];
  logRoute: RouteName;
  recordsRoute: RouteName;
  /** In place of the device's unit. */
  recordsUnit?: 'C';
  deletable: boolean;
  /** What the screens below are told. */
  closeEvent?: 'refWenDuParam' | 'refDianYuanParam';
}

const thermostat: ThermostatPage = {
  requestsStatus: true,
  product: thermostatProduct,
  productRows: ['wifi', 'model', 'firmware', 'ip'],
  settingCards: [['unit', 'led', 'mode'], ['notices'], ['log', 'frequency', 'records', 'share']],
  modeValues: ['A', 'M'],
  logRoute: 'SheBeiCaoZuoJiDianQiRiZhiScreen',
  recordsRoute: 'SheBeiCaoZuoWenDu01RiZhiScreen',
  deletable: true,
  closeEvent: 'refWenDuParam',
};

/** What "03" and "04" have of the power supplies' page. */
const supplyStylePage: ThermostatPage = {
  ...thermostat,
  requestsStatus: false,
  product: { ...thermostatProduct, validFirmwareCodes: 'every', showModelWhen: 'coded' },
  usesSupplyPositions: true,
  productRows: ['wifi', 'model', 'firmware'],
};

export const pages = {
  thermostat,
  level: {
    ...thermostat,
    productRows: ['wifi', 'model', 'firmware'],
    settingCards: [['led', 'mode'], ['notices'], ['log', 'frequency', 'records', 'share']],
    logRoute: 'SheBeiCaoZuoJiDianQiRiZhiYeWeiDingZhiScreen',
    recordsRoute: 'SheBeiCaoZuoWenDu01RiZhiYeWeiDingZhiScreen',
  },
  hygrostat: {
    ...thermostat,
    productRows: [],
    settingCards: [['mode'], ['notices'], ['log', 'frequency', 'records', 'share']],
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
    settingCards: [['frequency', 'records', 'share'], ['notices']],
    recordsUnit: 'C',
    closeEvent: undefined,
  },
} satisfies Record<string, ThermostatPage>;
