/** What a supply's screen is given, and what it hands to the pages above it. */
import type { ConnType, LanLink } from '../../shell/links/LanLink';
import type { ConnStat } from '../kit/link/BluetoothConnector';
import type { SupplyStatusParams } from '../kit/readings/SupplyUnits';
import type { SettingsParams } from '../kit/settings/params';
import type { DeviceParams, DeviceRecord } from '../record';
import type { ExportRow } from './exportRows';

export interface SupplyParams extends DeviceParams {
  /** From a master's list of slaves: the slave's bus address. */
  addr: number;
  fromQunKong: boolean;
}

/** For the settings page of either generation. */
export interface SupplySettingsParams extends Omit<SettingsParams, 'zaiXian' | 'isShare'> {
  /** The screen's own list: it goes on growing while the page is open. */
  daoChuData: readonly ExportRow[];
}

export interface SecondGenerationSettingsParams extends SupplySettingsParams {
  connType: ConnType;
  connStat: ConnStat;
  changeConnType: (to: ConnType) => void;
  monitor: (id?: string) => void;
  powerReadParam: readonly unknown[];
  targetAddress: string;
  /** While commands go over the LAN. */
  socket: LanLink | null;
  udpIsConnect: boolean;
  addr: number | null;
  /** The address that a master's list gave, never the record's own. */
  addValue: number | null;
}

/** All that a settings page may be given, by a supply's screen, by the meter's or by a master's list of slaves. */
export interface SettingsPageParams
  extends
    SettingsParams,
    Pick<
      SecondGenerationSettingsParams,
      'daoChuData' | 'connType' | 'connStat' | 'socket' | 'powerReadParam' | 'addr' | 'addValue'
    > {
  /** "ChuMoPing" for a master: see `isMaster`. */
  chanPinLeiXing: string;
  shebeiValue: DeviceRecord;
}

/** A list of slaves has opened the page, which is then that of the master itself. */
export const isMaster = ({ chanPinLeiXing }: Partial<SettingsPageParams>): boolean => chanPinLeiXing === 'ChuMoPing';

/** For battery, MPPT and programs; the editors of data groups get less. */
export interface SupplySubpageParams extends SupplyStatusParams {
  macAddress: string;
  addr: number | null;
  connType: ConnType;
  bleName: string;
}

export interface DataGroupParams extends SupplySubpageParams {
  /** The page's palette: "dark", or the app's own. */
  theme: string;
}
