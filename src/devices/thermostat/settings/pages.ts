/** The settings pages of the thermostats that keep their settings in their status: one record for each. */
import type { RouteName } from '../../../navigation/routes';
import { type ProductPlan, thermostatProduct } from '../../kit/settings/ProductInfo';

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
  find: boolean;
  product: ProductPlan;
  /** A status has the firmware's code where `likeSupplies` of `places` says. */
  isLikeSupplies?: true;
  waitsForResult?: true;
  /** Below the name. */
  information: RowName[];
  /** Each list is a card. */
  settings: RowName[][];
  /** What the device calls automatic and manual. */
  modes: readonly [string, string];
  log: RouteName;
  records: RouteName;
  /** In place of the device's unit. */
  recordsUnit?: 'C';
  deletable: boolean;
  /** What the screens below are told. */
  closing?: 'refWenDuParam' | 'refDianYuanParam';
}

const thermostat: ThermostatPage = {
  find: true,
  product: thermostatProduct,
  information: ['wifi', 'model', 'firmware', 'ip'],
  settings: [['unit', 'led', 'mode'], ['notices'], ['log', 'frequency', 'records', 'share']],
  modes: ['A', 'M'],
  log: 'SheBeiCaoZuoJiDianQiRiZhiScreen',
  records: 'SheBeiCaoZuoWenDu01RiZhiScreen',
  deletable: true,
  closing: 'refWenDuParam',
};

/** What "03" and "04" have of the power supplies' page. */
const likeSupplies: ThermostatPage = {
  ...thermostat,
  find: false,
  product: { ...thermostatProduct, codes: 'every', model: 'coded' },
  isLikeSupplies: true,
  information: ['wifi', 'model', 'firmware'],
};

export const pages = {
  thermostat,
  level: {
    ...thermostat,
    information: ['wifi', 'model', 'firmware'],
    settings: [['led', 'mode'], ['notices'], ['log', 'frequency', 'records', 'share']],
    log: 'SheBeiCaoZuoJiDianQiRiZhiYeWeiDingZhiScreen',
    records: 'SheBeiCaoZuoWenDu01RiZhiYeWeiDingZhiScreen',
  },
  hygrostat: {
    ...thermostat,
    information: [],
    settings: [['mode'], ['notices'], ['log', 'frequency', 'records', 'share']],
    modes: ['0', '1'],
    deletable: false,
  },
  page03: {
    ...likeSupplies,
    waitsForResult: true,
    settings: [['unit', 'led', 'mode'], ['wechat'], ['log', 'frequency', 'records', 'share']],
    closing: 'refDianYuanParam',
  },
  page04: {
    ...likeSupplies,
    settings: [['frequency', 'records', 'share'], ['notices']],
    recordsUnit: 'C',
    closing: undefined,
  },
} satisfies Record<string, ThermostatPage>;
