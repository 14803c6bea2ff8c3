/** What the programs of supplies and of regulators do differently, and what their screens hand to each other. */
import type { RouteName } from '../../navigation/routes';
import type { SubpageParams } from '../kit/link/SubpageLink';
import type { SupplyStatusParams } from '../kit/readings/SupplyUnits';
import type { Count } from '../kit/readings/counts';

export interface DeviceFamily {
  /** Its questions name the device, and don't wait for the broker. */
  queriesIncludeMac: boolean;
  /** Save moves a record's times to today. */
  movesTimesToToday: boolean;
  /** The editor asks for the counts too when its record is stored. */
  editorReloadsCounts: boolean;
  actionTableRoute: RouteName;
}

export const power: DeviceFamily = {
  queriesIncludeMac: false,
  movesTimesToToday: false,
  editorReloadsCounts: true,
  actionTableRoute: 'SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieActionScreen',
};

export const thermostat: DeviceFamily = {
  queriesIncludeMac: true,
  movesTimesToToday: true,
  editorReloadsCounts: false,
  actionTableRoute: 'SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieActionScreen',
};

/** For a channel `macAddress` is its controller's, "_" and its number from 1. */
export interface ProgramParams extends SubpageParams, SupplyStatusParams {
  /** A supply's currents count in hundredths of an ampere with 100, else in thousandths. */
  fixNumber: number;
  /** A regulator's: "C", "F" or "%". */
  unit: string;
  /** Of the action rows. */
  count: Count;
}
