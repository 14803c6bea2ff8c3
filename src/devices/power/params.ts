/**
 * The route parameters of the power supply screens, and of the pages that they open. A "master" is a touch screen that
 * controls a group of supplies, its "slaves", over a bus.
 */
import type { ConnType, LanEndpoint, LanLink } from '../../shell/links/LanLink';
import type { ConnStat } from '../kit/link/BluetoothConnector';
import type { SupplyStatusParams } from '../kit/readings/SupplyUnits';
import type { SettingsParams } from '../kit/settings/params';
import type { DeviceParams, DeviceRecord } from '../record';
import type { ExportRow } from './exportRows';

export interface SupplyParams extends DeviceParams {
  /** The supply's address on the bus of a master. Only set if the screen was opened from a master's list of slaves. */
  addr: number;
  /** Whether the screen was opened from a master's list of slaves. */
  fromQunKong: boolean;
  /** The master's LAN addresses. The master can't report them if it isn't connected to the broker. */
  lanEndpoint: Omit<LanEndpoint, 'udpIsConnect'>;
}

/** The parameters of a power supply's settings page, for both generations. */
export interface SupplySettingsParams extends Omit<SettingsParams, 'zaiXian' | 'isShare'> {
  /**
   * The rows for the data export. The supply's screen goes on adding rows to this same array while the page is open.
   */
  daoChuData: readonly ExportRow[];
}

export interface SecondGenerationSettingsParams extends SupplySettingsParams {
  connType: ConnType;
  connStat: ConnStat;
  /** Changes the transport that the supply's screen uses for commands. */
  changeConnType: (to: ConnType) => void;
  /** Subscribes the supply's screen to the notifications of a Bluetooth module again. */
  monitor: (id?: string) => void;
  /** The last reported status array. */
  powerReadParam: readonly unknown[];
  /** The Bluetooth address of the Wi-Fi module. */
  targetAddress: string;
  /** The LAN link of the supply's screen. `null` if the screen sends its commands over another transport. */
  socket: LanLink | null;
  /** Whether the supply is connected over the LAN. */
  udpIsConnect: boolean;
  /** The supply's address on the bus of a master, or `null` without a master. */
  addr: number | null;
  /**
   * The address that a master's list passed to the supply's screen, or `null`. The operation log shows only the entries
   * of this address.
   */
  addValue: number | null;
}

/**
 * The parameters of all settings pages. A page gets only some of them, depending on the screen that opens it: a
 * supply's, an AC meter's, or a master's list of slaves.
 */
export interface SettingsPageParams extends SettingsParams, SecondGenerationSettingsParams {
  /** The product type: "ChuMoPing" (touch screen) if the page belongs to a master. */
  chanPinLeiXing: string;
  /** The device record. */
  shebeiValue: DeviceRecord;
}

/** Whether the page was opened from a master's list of slaves. It then shows the settings of the master itself. */
export const isMasterPage = ({ chanPinLeiXing }: Partial<SettingsPageParams>): boolean =>
  chanPinLeiXing === 'ChuMoPing';

/**
 * The parameters of the pages for battery charging, MPPT and programs. Editors of data groups get only some of them.
 */
export interface SupplySubpageParams extends SupplyStatusParams {
  macAddress: string;
  addr: number | null;
  connType: ConnType;
  isOnlineAtBroker?: boolean;
  /** The beginning of the Bluetooth name of the Wi-Fi module. */
  bleName: string;
}

export interface DataGroupParams extends SupplySubpageParams {
  /** The colors of the page: "dark" or "light". */
  theme: string;
}
