/**
 * A settings row with the state of the Bluetooth connection. While the device is disconnected, a tap searches for it.
 */
import { t } from '../../../shell/i18n';
import { type ConnStat, connStats } from '../link/BluetoothConnector';
import { ensureLocationForBluetooth } from '../phone/permissions';
import type { ValueRow } from './rows';

const statusTexts = {
  [connStats.connecting]: 'SC1000272',
  [connStats.disconnected]: 'SC1000116',
  [connStats.connected]: 'DIANYUAN连接成功',
} as const;

export function createBluetoothRow(connStat: ConnStat | undefined, startScan: () => void): ValueRow {
  const row = {
    kind: 'value',
    id: 'bluetooth',
    label: t('DIANYUAN蓝牙连接'),
    value: connStat && t(statusTexts[connStat]),
  } as const;
  if (connStat !== connStats.disconnected) return row;
  const searchForDevice = () => {
    startScan();
    ensureLocationForBluetooth().catch(() => undefined);
  };
  return { ...row, icon: 'refresh', onPress: searchForDevice };
}
