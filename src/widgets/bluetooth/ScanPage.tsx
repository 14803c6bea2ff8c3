/**
 * The layout of screens for a Bluetooth search: the found devices as a radar or a list, and a button that searches
 * again.
 */
import { useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { t, type TextKey } from '../../shell/i18n';
import { EmptyState } from '../EmptyState';
import { Card, Page } from '../Page';
import { Icon } from '../Icon';
import { SegmentedControl } from '../entry/SegmentedControl';
import { Text } from '../Text';
import { colors, font, radius } from '../theme';
import { Touch } from '../Touch';
import { RadarScan, SignalStrength } from './RadarScan';
import type { ScanDevice } from './radarLayout';

export interface ScanPageProps {
  /** The found devices, in the order of discovery. */
  devices: readonly ScanDevice[];
  /** The device that the app is connecting to. Meanwhile, no device can be tapped. */
  connectingId: string;
  scanning: boolean;
  onPressDevice: (device: ScanDevice) => void;
  onSearch: () => void;
  /** Shown when a search has found nothing. Should say what the user can try. */
  notFoundText?: TextKey;
  /** Shows an empty page, but remembers whether the user has chosen the radar or the list. */
  isBlank?: boolean;
}

export function ScanPage({
  onSearch,
  isBlank,
  notFoundText = '未搜索到蓝牙设备请确认设备已打开并且进入配网模式',
  ...listProps
}: ScanPageProps) {
  const [view, setView] = useState<'radar' | 'list'>('radar');
  if (isBlank) return <Page>{null}</Page>;
  return (
    <Page footer={<ScanFooter count={listProps.devices.length} scanning={listProps.scanning} onSearch={onSearch} />}>
      <Card style={styles.head}>
        <View style={styles.row}>
          <Text role="heading" style={styles.title}>
            {t('WODESHEBEI附近的蓝牙设备')}
          </Text>
          <SegmentedControl
            small
            label={t('WODESHEBEI附近的蓝牙设备')}
            choices={[
              { label: t('LANYA雷达'), value: 'radar' as const },
              { label: t('LANYA列表'), value: 'list' as const },
            ]}
            selected={view}
            onChoice={setView}
          />
        </View>
        <Text style={styles.hint}>{t('WODESHEBEI再次提示')}</Text>
      </Card>
      {view === 'radar' ? (
        <RadarScan {...listProps} emptyText={t(notFoundText)} />
      ) : (
        <DeviceList {...listProps} emptyText={t(notFoundText)} />
      )}
    </Page>
  );
}

function DeviceList({
  devices,
  connectingId,
  scanning,
  onPressDevice,
  emptyText,
}: Omit<ScanPageProps, 'onSearch'> & { emptyText: string }) {
  if (!devices.length && !scanning) return <EmptyState icon="bluetooth" lines={[emptyText]} />;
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
          style={[styles.row, styles.deviceRow, n > 0 && styles.rowDivider]}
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
            <Icon name="forward" size={20} color={colors.faint} />
          )}
        </Touch>
      ))}
    </Card>
  );
}

const ScanFooter = ({ count, scanning, onSearch }: { count: number; scanning: boolean; onSearch: () => void }) => (
  <View style={styles.row}>
    <Text style={[styles.fill, styles.hint]}>{count ? `${t('SC1000297')} ${count}` : ''}</Text>
    <Touch onPress={onSearch} style={[styles.row, styles.search, scanning && styles.searchActive]} testID="scan">
      {scanning ? <View style={styles.dot} /> : null}
      <Text style={[styles.searchText, scanning && styles.searchActiveText]}>
        {t(scanning ? 'SC1000273' : '搜索设备')}
      </Text>
    </Touch>
  </View>
);

const styles = StyleSheet.create({
  fill: { flex: 1 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  head: { paddingVertical: 12, gap: 8 },
  title: { flex: 1, fontSize: font.text, fontWeight: '600' },
  hint: { fontSize: font.small, lineHeight: 19, color: colors.quiet },
  searching: { alignItems: 'center', gap: 16, paddingVertical: 48 },
  deviceRow: { minHeight: 64, paddingVertical: 10 },
  rowDivider: { borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: colors.line },
  name: { fontSize: font.text },
  id: { marginTop: 2, fontSize: font.small, color: colors.quiet },
  search: { height: 48, paddingHorizontal: 22, borderRadius: radius.button, backgroundColor: colors.accentBackground },
  searchActive: { backgroundColor: colors.accentSoft },
  searchText: { fontSize: font.text, fontWeight: '600', color: colors.card },
  searchActiveText: { color: colors.accentDeep },
  dot: { width: 8, height: 8, borderRadius: 4, backgroundColor: colors.accent },
});
