/** The tiles of a category, two per row. Only the rows near the visible part of the list are rendered. */
import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { ScrollView, type ScrollViewInstance, StyleSheet, View } from 'react-native';

import { t } from '../../shell/i18n';
import { EmptyState } from '../../widgets/EmptyState';
import { useRecentlyMoved } from '../../widgets/useRecentlyMoved';
import { TapGuardedRow } from '../../widgets/TapGuardedRows';
import { useScrollWindow } from '../../widgets/WindowedList';
import { gutter } from '../../widgets/theme';
import { findDeviceClass, type DeviceRecord } from '../record';
import type { DeviceList } from './DeviceList';
import { liveDevices } from './liveDevices';
import { TilePlaceholder, tileHeight, TileView, wideTileHeight } from './tiles/TileView';

/** How far the user scrolls until the list decides again which rows it renders, in points. */
const windowStep = 400;
/** How far above and below the visible part the list renders rows, in points. */
const renderMargin = 500;

export interface TileRow {
  devices: DeviceRecord[];
  /** The distance from the top of the list, in points. */
  top: number;
  /** The height without the gap below the row, in points. */
  height: number;
}

/** Arranges the devices in rows of two. A multi-channel device fills a whole row. */
export function layOutRows(devices: readonly DeviceRecord[]): TileRow[] {
  const rows: TileRow[] = [];
  let unfilledRow: TileRow | undefined;
  let top = gutter;
  for (const device of devices) {
    const isWide = findDeviceClass(device) === 'multiChannelClassId';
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

  // With a filter, every report can show or hide tiles. Reading this value renders the grid again after each redraw.
  if (!showAll || showError) liveDevices.drawCount.get();
  const rows = layOutRows(resultData.filter(device => screen.menu.isDeviceShown(device)));
  const lastRow = rows.at(-1);
  /** The lower edge of the last row, in points from the top of the list. */
  const contentEnd = lastRow ? lastRow.top + lastRow.height : 0;
  const contentHeight = lastRow ? contentEnd + bottomPadding : 0;
  const movedIds = useRecentlyMoved(
    rows.flatMap(({ devices, top }) => devices.map(({ businessId: id }, column) => ({ id, top, column }))),
    contentEnd,
  );
  const { start, height, scrolling } = useScrollWindow(contentHeight, windowStep);
  const renderFrom = start - renderMargin;
  const renderTo = start + windowStep + height + renderMargin;
  if (!rows.length && isLoadComplete && !resultData.some(mayStillAppear))
    return (
      <View style={styles.empty}>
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
                  style={styles.cell}
                  ignoresTaps={movedIds.has(device.businessId)}
                >
                  <TileView record={device} screen={screen} />
                </TapGuardedRow>
              ))}
              {devices.length === 1 && findDeviceClass(devices[0]!) !== 'multiChannelClassId' ? (
                <TilePlaceholder />
              ) : null}
            </View>
          ))}
      </View>
    </ScrollView>
  );
});

/** Whether a filter may still show the device, because it hasn't reported yet whether it is online. */
const mayStillAppear = (device: DeviceRecord) =>
  findDeviceClass(device) !== 'speaker' && liveDevices.getState(device.macAddress).isOnlineUnknown;

/**
 * The space below the last row, in points. Without it, the round button of the tab bar would cover the end of the row.
 */
const bottomPadding = 48;

const styles = StyleSheet.create({
  grid: { flex: 1 },
  empty: { flex: 1, justifyContent: 'center', paddingBottom: 60 },
  cell: { flex: 1, flexDirection: 'row' },
  row: { position: 'absolute', left: gutter, right: gutter, flexDirection: 'row', gap: gutter },
});
