/** Settings rows that open other screens, with the route parameters that these screens need. */
import type { RouteName } from '../../../navigation/routes';
import type { Screen } from '../../../navigation/Screen';
import type { Schedules } from '../schedules/Schedules';
import type { SettingsParams } from './params';
import type { ProductInfo } from './ProductInfo';
import { createLinkRow, type ValueRow } from './rows';

type Page = Screen<SettingsParams> & { info: ProductInfo };

/** Opens the log of the device's operations. */
export function createOperationLogRow({ params, navigation }: Page, route: RouteName, extraParams?: object): ValueRow {
  const { macAddress, title } = params;
  return createLinkRow('log', 'DIANYUAN操作日志', () =>
    navigation.navigate(route, { macAddress, title, ...extraParams }),
  );
}

/** Opens the setting that says how often the device uploads its values to the cloud. */
export function createUploadFrequencyRow({ params, navigation }: Page, route: RouteName): ValueRow {
  const { productBusinessId, sheBeiBusinessId, macAddress } = params;
  const openFrequency = () => navigation.navigate(route, { productBusinessId, sheBeiBusinessId, macAddress });
  return createLinkRow('frequency', 'DIANYUAN上传频次', openFrequency);
}

/**
 * Opens the records that the device has stored in the cloud. `extraParams` are route parameters that only the records
 * screen of this device family needs, such as `wenDuDanWei`, the unit of a thermostat.
 */
export function createCloudRecordsRow(
  { params, navigation, info }: Page,
  route: RouteName,
  extraParams: object,
): ValueRow {
  const { macAddress, title } = params;
  const openRecords = () => navigation.navigate(route, { macAddress, ...extraParams, nickName: info.nickName, title });
  return createLinkRow('records', 'DIANYUAN云端记录', openRecords);
}

/** Two rows that open the timers and the delays. Each shows the number of entries, unless there are none. */
export function createTimerRows(schedules: Schedules): ValueRow[] {
  const { dingShiQiGeShu, yanShiGeShu } = schedules.state;
  return [
    createLinkRow('timers', 'DIANYUAN定时', () => schedules.openTimers(), String(dingShiQiGeShu || '')),
    createLinkRow('delays', 'DIANYUAN延时', () => schedules.openDelays(), String(yanShiGeShu || '')),
  ];
}

/** A tap calls `daoChuShuJu`, which exports the data to a file and opens the share sheet. */
export const createDataExportRow = (daoChuShuJu: () => void): ValueRow => ({
  ...createLinkRow('export', 'DIANYUAN数据导出', daoChuShuJu),
  icon: 'download',
});

/** Only shown to the owner of the device. */
export const createShareRow = ({ info }: Page): ValueRow | false =>
  !info.binding.isShare && createLinkRow('share', 'SC100084', () => info.binding.openShareList(info.nickName));
