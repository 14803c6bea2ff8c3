/** What a device's screen hands to its settings page. */
import { DateUtils } from '../../../shell/dates';
import type { DeviceRecord } from '../../record';

export interface SettingsParams {
  macAddress: string;
  /** The device record's `businessId`. */
  sheBeiBusinessId: string;
  productBusinessId: string;
  nickName: string;
  /** The name again: it stays as it is when the device is renamed. */
  title: string;
  /** As it was when the page opened. */
  zaiXian?: boolean;
  isShare: boolean | undefined;
  /** The Wi-Fi module's firmware: as last reported, the latest, and where to load it from. */
  guJianVersion: string;
  guJianBanBen: string | undefined;
  guJianDownLoadUrl: string | undefined;
  /** The codes of the model and of its firmware, as the device wrote them; null where it wrote 0. */
  chanPinXingHao: unknown;
  chanPinGuJianVersion: unknown;
  /** On the LAN: where the device says it is, and where its datagrams come from. */
  remoteIP?: string;
  remotePort?: number | string;
  realIp?: string;
  realPort?: number | string;
}

/** What every settings page is told of the device's record. */
export const deviceSettingsParams = (device: DeviceRecord) =>
  ({
    macAddress: device.macAddress,
    sheBeiBusinessId: device.businessId,
    productBusinessId: device.productBusinessId,
    nickName: device.nickName,
    title: device.nickName,
    guJianBanBen: device.guJianBanBen,
    guJianDownLoadUrl: device.guJianDownLoadUrl,
  }) satisfies Partial<SettingsParams>;

/** A reading that was heard during the visit. */
export type TimestampedReading = [day: string, time: string, reading: string];

export function timestampedReading(reading = ''): TimestampedReading {
  const now = new Date();
  return [DateUtils.formatDate(now, 'M-d'), DateUtils.formatDate(now, 'hh:mm:ss'), reading];
}

export interface ThermostatSettingsParams extends SettingsParams {
  /** The last status. */
  wenDuParam: readonly unknown[];
  /** Where a status has the code of the controller's firmware. */
  firmwareAt?: number;
  daoChuData: readonly unknown[];
  /** The page serves one channel of a multi-channel controller. */
  isDuoLu?: boolean;
}
