/** The rows of a settings page that lead to other screens, each with what that screen wants to know. */
import type { RouteName } from '../../../navigation/routes';
import type { Screen } from '../../../navigation/Screen';
import type { Schedules } from '../schedules/Schedules';
import type { SettingsParams } from './params';
import type { ProductInfo } from './ProductInfo';
import { linkRow, type ValueRow } from './rows';

type Page = Screen<SettingsParams> & { info: ProductInfo };

export function operationLogRow({ params, place }: Page, route: RouteName, more?: object): ValueRow {
  const { macAddress, title } = params;
  return linkRow('log', 'DIANYUAN操作日志', () => place.navigate(route, { macAddress, title, ...more }));
}

export function frequencyRow({ params, place }: Page, route: RouteName): ValueRow {
  const { productBusinessId, sheBeiBusinessId, macAddress } = params;
  const open = () => place.navigate(route, { productBusinessId, sheBeiBusinessId, macAddress });
  return linkRow('frequency', 'DIANYUAN上传频次', open);
}

/** `more` is what the family's records need: a thermostat's `wenDuDanWei`. */
export function recordsRow({ params, place, info }: Page, route: RouteName, more: object): ValueRow {
  const { macAddress, title } = params;
  const open = () => place.navigate(route, { macAddress, ...more, nickName: info.nickName, title });
  return linkRow('records', 'DIANYUAN云端记录', open);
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
  picture: 'download',
});

/** Only the owner has it. */
export const shareRow = ({ info }: Page): ValueRow | false =>
  !info.binding.isShare && linkRow('share', 'SC100084', () => info.binding.openShares(info.nickName));
