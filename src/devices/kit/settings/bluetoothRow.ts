/** The row of a settings page that says how its Bluetooth link stands, and looks for the device while there is none. */
import { t } from '../../../shell/i18n';
import type { ConnStat } from '../line/NearbyModule';
import { hasNeededLocation } from '../phone/permissions';
import type { ValueRow } from './rows';

const texts = { 1: 'SC1000272', 2: 'SC1000116', 3: 'DIANYUAN连接成功' } as const;

export function bluetoothRow(connStat: ConnStat | undefined, scan: () => void): ValueRow {
  const row = {
    kind: 'value',
    id: 'bluetooth',
    label: t('DIANYUAN蓝牙连接'),
    value: connStat && t(texts[connStat]),
  } as const;
  if (connStat !== 2) return row;
  const search = () => {
    scan();
    hasNeededLocation().catch(() => undefined);
  };
  return { ...row, picture: 'refresh', onPress: search };
}
