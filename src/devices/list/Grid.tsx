/** The tiles of a category, two to a row. Rows have known heights, so only those near the window are ever made. */
import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { ScrollView, type ScrollViewInstance, StyleSheet, View } from 'react-native';

import { t } from '../../shell/i18n';
import { EmptyState } from '../../widgets/EmptyState';
import { useRecentlyMoved } from '../../widgets/useRecentlyMoved';
import { TapGuardedRow } from '../../widgets/TapGuardedRows';
import { useScrollWindow } from '../../widgets/WindowedList';
import { gutter } from '../../widgets/theme';
import { deviceClassOf, type DeviceRecord } from '../record';
import type { DeviceList } from './DeviceList';
import { liveDevices } from './liveDevices';
import { EmptyTilePlace, tileHeight, TileView, wideTileHeight } from './tiles/TileView';

/** The window moves over the rows in steps of this height. */
const windowStep = 400;
/** So much is made above and below what is to be seen. */
const renderMargin = 500;

export interface TileRow {
  devices: DeviceRecord[];
  top: number;
  height: number;
}

/** A device with many channels takes a row of its own, and ends the one that is being filled. */
export function layOutRows(devices: readonly DeviceRecord[]): TileRow[] {
  const rows: TileRow[] = [];
  let unfilledRow: TileRow | undefined;
  let top = gutter;
  for (const device of devices) {
    const isWide = deviceClassOf(device) === 'multiChannelClassId';
    if (unfilledRow && !isWide) {
      unfilledRow.devices.push(device);
      unfilledRow = undefined;
      continue;
    }
    const row = { devices: [device], top, height: isWide ? wideTileHeight : tileHeight };
    rows.push(row);
    top += row.height + gutter;
    unfilledRow = isWide ? undefined : row;
  }
  return rows;
}

export const Grid = observer(({ screen }: { screen: DeviceList }) => {
  const { resultData, scrollToTopCount, isLoadComplete } = screen.devices.state;
  const { showAll, showError } = screen.menu.state;
  const scroll = useRef<ScrollViewInstance>(null);
  useEffect(() => {
    if (scrollToTopCount) scroll.current?.scrollTo({ y: 0, animated: true });
  }, [scrollToTopCount]);

  // With a filter every report may change which tiles are to be seen.
  if (!showAll || showError) liveDevices.drawCount.get();
  const rows = layOutRows(resultData.filter(device => screen.menu.isShown(device)));
  const lastRow = rows.at(-1);
  const contentEnd = lastRow ? lastRow.top + lastRow.height : 0;
  const contentHeight = lastRow ? contentEnd + bottomPadding : 0;
  const movedIds = useRecentlyMoved(
    rows.flatMap(({ devices, top }) => devices.map(({ businessId: id }, column) => ({ id, top, column }))),
    contentEnd,
  );
  const { start, height, scrolling } = useScrollWindow(contentHeight, windowStep);
  const renderFrom = start - renderMargin;
  const renderTo = start + windowStep + height + renderMargin;
  if (!rows.length && isLoadComplete && !resultData.some(isOnlineUnknown))
    return (
      <View style={styles.none}>
        <EmptyState icon="devices" lines={[t('暂无数据')]} />
      </View>
    );
  return (
    <ScrollView ref={scroll} style={styles.grid} {...scrolling} testID="devices">
      <View style={{ height: contentHeight }}>
        {rows
          .filter(row => row.top + row.height > renderFrom && row.top < renderTo)
          .map(({ devices, top }) => (
            <View key={devices[0]!.businessId} style={[styles.row, { top }]}>
              {devices.map(device => (
                <TapGuardedRow
                  key={device.businessId}
                  style={styles.place}
                  ignoresTaps={movedIds.has(device.businessId)}
                >
                  <TileView record={device} screen={screen} />
                </TapGuardedRow>
              ))}
              {devices.length === 1 && deviceClassOf(devices[0]!) !== 'multiChannelClassId' ? <EmptyTilePlace /> : null}
            </View>
          ))}
      </View>
    </ScrollView>
  );
});

/** Nobody knows yet whether a filter will show it. */
const isOnlineUnknown = (device: DeviceRecord) =>
  deviceClassOf(device) !== 'speaker' && liveDevices.stateOf(device.macAddress).isOnlineUnknown;

/** Lets the last row scroll clear of the raised button. */
const bottomPadding = 48;

const styles = StyleSheet.create({
  grid: { flex: 1 },
  none: { flex: 1, justifyContent: 'center', paddingBottom: 60 },
  place: { flex: 1, flexDirection: 'row' },
  row: { position: 'absolute', left: gutter, right: gutter, flexDirection: 'row', gap: gutter },
});
