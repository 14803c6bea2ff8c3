/** The page of a Bluetooth search: what was found, on the radar or in a list, above the button that searches again. */
import { useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { t, type TextKey } from '../../shell/i18n';
import { Empty } from '../Empty';
import { Card, Page } from '../Page';
import { Picture } from '../Picture';
import { Segments } from '../entry/Segments';
import { Text } from '../Text';
import { colors, font, radius } from '../theme';
import { Touch } from '../Touch';
import { RadarScan, SignalStrength } from './bleScan';
import type { ScanDevice } from './radarLayout';

export interface ScanPageProps {
  /** In the order of discovery. */
  devices: readonly ScanDevice[];
  /** The device that is being connected to; none can be tapped meanwhile. */
  connectingId: string;
  scanning: boolean;
  onPressDevice: (device: ScanDevice) => void;
  onSearch: () => void;
  /** What to try when a search has found nothing. */
  notFound?: TextKey;
  /** Draws nothing, but keeps the user's choice of radar or list. */
  blank?: boolean;
}

export function ScanPage({
  onSearch,
  blank,
  notFound = '未搜索到蓝牙设备请确认设备已打开并且进入配网模式',
  ...found
}: ScanPageProps) {
  const [view, setView] = useState<'radar' | 'list'>('radar');
  if (blank) return <Page>{null}</Page>;
  return (
    <Page fixed={<Foot count={found.devices.length} scanning={found.scanning} onSearch={onSearch} />}>
      <Card style={styles.head}>
        <View style={styles.line}>
          <Text role="heading" style={styles.title}>
            {t('WODESHEBEI附近的蓝牙设备')}
          </Text>
          <Segments
            small
            label={t('WODESHEBEI附近的蓝牙设备')}
            choices={[
              { label: t('LANYA雷达'), value: 'radar' as const },
              { label: t('LANYA列表'), value: 'list' as const },
            ]}
            marked={view}
            onChoice={setView}
          />
        </View>
        <Text style={styles.hint}>{t('WODESHEBEI再次提示')}</Text>
      </Card>
      {view === 'radar' ? (
        <RadarScan {...found} emptyText={t(notFound)} />
      ) : (
        <List {...found} emptyText={t(notFound)} />
      )}
    </Page>
  );
}

function List({
  devices,
  connectingId,
  scanning,
  onPressDevice,
  emptyText,
}: Omit<ScanPageProps, 'onSearch'> & { emptyText: string }) {
  if (!devices.length && !scanning) return <Empty picture="bluetooth" lines={[emptyText]} />;
  if (!devices.length)
    return (
      <View role="status" style={styles.searching}>
        <ActivityIndicator size={48} color={colors.accent} />
        <Text style={styles.hint}>{t('正在发现设备')}</Text>
      </View>
    );
  return (
    <Card>
      {devices.map((device, n) => (
        <Touch
          key={device.id}
          label={device.name || device.id}
          disabled={connectingId !== ''}
          onPress={() => onPressDevice(device)}
          style={[styles.line, styles.row, n > 0 && styles.below]}
        >
          <View style={styles.fill}>
            <Text numberOfLines={2} style={styles.name}>
              {device.name}
            </Text>
            <Text style={styles.id}>{device.id}</Text>
          </View>
          <SignalStrength rssi={device.rssi} />
          {device.id === connectingId ? (
            <ActivityIndicator size={20} color={colors.accent} />
          ) : (
            <Picture name="forward" size={20} color={colors.faint} />
          )}
        </Touch>
      ))}
    </Card>
  );
}

const Foot = ({ count, scanning, onSearch }: { count: number; scanning: boolean; onSearch: () => void }) => (
  <View style={styles.line}>
    <Text style={[styles.fill, styles.hint]}>{count ? `${t('SC1000297')} ${count}` : ''}</Text>
    <Touch onPress={onSearch} style={[styles.line, styles.search, scanning && styles.searchRuns]} testID="scan">
      {scanning ? <View style={styles.dot} /> : null}
      <Text style={[styles.searchText, scanning && styles.searchRunsText]}>
        {t(scanning ? 'SC1000273' : '搜索设备')}
      </Text>
    </Touch>
  </View>
);

const styles = StyleSheet.create({
  fill: { flex: 1 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  head: { paddingVertical: 12, gap: 8 },
  title: { flex: 1, fontSize: font.text, fontWeight: '600' },
  hint: { fontSize: font.small, lineHeight: 19, color: colors.quiet },
  searching: { alignItems: 'center', gap: 16, paddingVertical: 48 },
  row: { minHeight: 64, paddingVertical: 10 },
  below: { borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: colors.line },
  name: { fontSize: font.text },
  id: { marginTop: 2, fontSize: font.small, color: colors.quiet },
  search: { height: 48, paddingHorizontal: 22, borderRadius: radius.button, backgroundColor: colors.accentGround },
  searchRuns: { backgroundColor: colors.accentSoft },
  searchText: { fontSize: font.text, fontWeight: '600', color: colors.card },
  searchRunsText: { color: colors.accentDeep },
  dot: { width: 8, height: 8, borderRadius: 4, backgroundColor: colors.accent },
});
