/** How the programs of supplies and regulators differ, and the route parameters of all program screens. */
import type { RouteName } from '../../navigation/routes';
import type { SubpageParams } from '../kit/link/SubpageLink';
import type { SupplyStatusParams } from '../kit/readings/SupplyUnits';
import type { EntryCount } from '../kit/readings/entryCounts';

export interface DeviceFamily {
  /** Queries contain the device's MAC address and are always sent over the broker. */
  queriesIncludeMac: boolean;
  /** Saving a program moves its start and stop time to today's date. */
  movesTimesToToday: boolean;
  /** After saving, the editor also queries how many entries each program list has. */
  editorReloadsCounts: boolean;
  actionTableRoute: RouteName;
}

export const supplyFamily: DeviceFamily = {
  queriesIncludeMac: false,
  movesTimesToToday: false,
  editorReloadsCounts: true,
  actionTableRoute: 'SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieActionScreen',
};

/** Temperature and humidity regulators, including each channel of a multi-channel controller. */
export const regulatorFamily: DeviceFamily = {
  queriesIncludeMac: true,
  movesTimesToToday: true,
  editorReloadsCounts: false,
  actionTableRoute: 'SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieActionScreen',
};

/**
 * The route parameters. For one channel of a controller, `macAddress` is the controller's address, "_" and the
 * channel's number, starting at 1.
 */
export interface ProgramParams extends SubpageParams, SupplyStatusParams {
  /** 100 if the supply's currents are in hundredths of an ampere, 1000 if they are in thousandths. */
  fixNumber: number;
  /** The beginning of the Bluetooth name of the Wi-Fi module. No screen needs it. */
  bleName: string;
  /** The unit of a regulator's values: "C", "F" or "%". */
  unit: string;
  /** The number of actions that sequences can use. */
  count: EntryCount;
}
