/** The rows of a settings page that lead to other screens, each with what that screen wants to know. */
import type { RouteName } from '../../../navigation/routes';
import type { Screen } from '../../../navigation/Screen';
import type { Schedules } from '../schedules/Schedules';
import type { SettingsParams } from './params';
import type { ProductInfo } from './ProductInfo';
import { linkRow, type ValueRow } from './rows';

type Page = Screen<SettingsParams> & { info: ProductInfo };

export function operationLogRow({ params, navigation }: Page, route: RouteName, extraParams?: object): ValueRow {
  const { macAddress, title } = params;
  return linkRow('log', 'DIANYUAN操作日志', () => navigation.navigate(route, { macAddress, title, ...extraParams }));
}

export function frequencyRow({ params, navigation }: Page, route: RouteName): ValueRow {
  const { productBusinessId, sheBeiBusinessId, macAddress } = params;
  const openFrequency = () => navigation.navigate(route, { productBusinessId, sheBeiBusinessId, macAddress });
  return linkRow('frequency', 'DIANYUAN上传频次', openFrequency);
}

/** `more` is what the family's records need: a thermostat's `wenDuDanWei`. */
export function recordsRow({ params, navigation, info }: Page, route: RouteName, extraParams: object): ValueRow {
  const { macAddress, title } = params;
  const openRecords = () => navigation.navigate(route, { macAddress, ...extraParams, nickName: info.nickName, title });
  return linkRow('records', 'DIANYUAN云端记录', openRecords);
}

/** Timers and delays, each with how many there are. */
export function timerRows(schedules: Schedules): ValueRow[] {
  const { dingShiQiGeShu, yanShiGeShu } = schedules.state;
  return [
    linkRow('timers', 'DIANYUAN定时', () => schedules.openTimers(), String(dingShiQiGeShu || '')),
    linkRow('delays', 'DIANYUAN延时', () => schedules.openDelays(), String(yanShiGeShu || '')),
  ];
}

/** Leads to the share sheet. */
export const dataExportRow = (daoChuShuJu: () => void): ValueRow => ({
  ...linkRow('export', 'DIANYUAN数据导出', daoChuShuJu),
  icon: 'download',
});

/** Only the owner has it. */
export const shareRow = ({ info }: Page): ValueRow | false =>
  !info.binding.isShare && linkRow('share', 'SC100084', () => info.binding.openShares(info.nickName));
