/** The route parameters that a device's screen passes to its settings page. */
import { DateUtils } from '../../../shell/dates';
import type { DeviceRecord } from '../../record';

export interface SettingsParams {
  macAddress: string;
  /** The device record's `businessId`. */
  sheBeiBusinessId: string;
  productBusinessId: string;
  nickName: string;
  /** The device's name when the page opened. Doesn't change when the device is renamed. */
  title: string;
  /** Whether the device was online when the page opened. */
  zaiXian?: boolean;
  /** Whether another account shares the device with this one. */
  isShare: boolean | undefined;
  /** The last reported firmware version of the Wi-Fi module. */
  guJianVersion: string;
  /** The latest firmware version for the Wi-Fi module. */
  guJianBanBen: string | undefined;
  /** The URL of the latest firmware for the Wi-Fi module. */
  guJianDownLoadUrl: string | undefined;
  /** The code of the product's model, as the device reported it. `null` if it reported 0. */
  chanPinXingHao: unknown;
  /** The code of the product's firmware, as the device reported it. `null` if it reported 0. */
  chanPinGuJianVersion: unknown;
  /** The LAN address that the device reports. */
  remoteIP?: string;
  remotePort?: number | string;
  /** The LAN address from which the device's datagrams arrive. */
  realIp?: string;
  realPort?: number | string;
}

/** The parameters that come from the device's record. */
export const createDeviceSettingsParams = (device: DeviceRecord) =>
  ({
    macAddress: device.macAddress,
    sheBeiBusinessId: device.businessId,
    productBusinessId: device.productBusinessId,
    nickName: device.nickName,
    title: device.nickName,
    guJianBanBen: device.guJianBanBen,
    guJianDownLoadUrl: device.guJianDownLoadUrl,
  }) satisfies Partial<SettingsParams>;

/** A reading with its local date and time, as a row of the data export. */
export type TimestampedReading = [day: string, time: string, reading: string];

export function createTimestampedReading(reading = ''): TimestampedReading {
  const now = new Date();
  return [DateUtils.formatDate(now, 'M-d'), DateUtils.formatDate(now, 'hh:mm:ss'), reading];
}

export interface ThermostatSettingsParams extends SettingsParams {
  /** The last reported status array. */
  wenDuParam: readonly unknown[];
  /** The position of the controller's firmware code in a status array. */
  firmwarePosition?: number;
  /** The readings that can be exported. */
  daoChuData: readonly unknown[];
  /** Whether the page belongs to one channel of a multi-channel controller. */
  isDuoLu?: boolean;
}
