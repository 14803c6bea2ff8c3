/** What the programs of supplies and of regulators do differently, and what their screens hand to each other. */
import type { RouteName } from '../../navigation/routes';
import type { GuestParams } from '../kit/line/GuestLink';
import type { StatusParams } from '../kit/readings/SupplyUnits';
import type { Count } from '../kit/readings/counts';

export interface Side {
  /** Its questions name the device, and don't wait for the broker. */
  queries: boolean;
  /** Save moves a record's times to today. */
  movesToToday: boolean;
  /** The editor asks for the counts too when its record is stored. */
  editorRecounts: boolean;
  actionTable: RouteName;
}

export const power: Side = {
  queries: false,
  movesToToday: false,
  editorRecounts: true,
  actionTable: 'SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieActionScreen',
};

export const thermostat: Side = {
  queries: true,
  movesToToday: true,
  editorRecounts: false,
  actionTable: 'SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieActionScreen',
};

/** For a channel `macAddress` is its controller's, "_" and its number from 1. */
export interface ProgramParams extends GuestParams, StatusParams {
  /** A supply's currents count in hundredths of an ampere with 100, else in thousandths. */
  fixNumber: number;
  /** A regulator's: "C", "F" or "%". */
  unit: string;
  /** Of the action rows. */
  count: Count;
}
