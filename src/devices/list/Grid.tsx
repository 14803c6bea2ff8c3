/** The tiles of a category, two to a row. Rows have known heights, so only those near the window are ever made. */
import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { ScrollView, type ScrollViewInstance, StyleSheet, View } from 'react-native';

import { t } from '../../shell/i18n';
import { Empty } from '../../widgets/Empty';
import { useSettling } from '../../widgets/settling';
import { SettlingRow } from '../../widgets/SettlingRows';
import { useScrollWindow } from '../../widgets/WindowedList';
import { gutter } from '../../widgets/theme';
import { classOf, type DeviceRecord } from '../record';
import type { DeviceList } from './DeviceList';
import { live } from './live';
import { NoTile, tileHeight, TileView, wideTileHeight } from './tiles/TileView';

/** The window moves over the rows in steps of this height. */
const step = 400;
/** So much is made above and below what is to be seen. */
const margin = 500;

export interface Row {
  devices: DeviceRecord[];
  top: number;
  height: number;
}

/** A device with many channels takes a row of its own, and ends the one that is being filled. */
export function layRows(devices: readonly DeviceRecord[]): Row[] {
  const rows: Row[] = [];
  let open: Row | undefined;
  let top = gutter;
  for (const device of devices) {
    const wide = classOf(device) === 'multiChannelClassId';
    if (open && !wide) {
      open.devices.push(device);
      open = undefined;
      continue;
    }
    const row = { devices: [device], top, height: wide ? wideTileHeight : tileHeight };
    rows.push(row);
    top += row.height + gutter;
    open = wide ? undefined : row;
  }
  return rows;
}

export const Grid = observer(({ screen }: { screen: DeviceList }) => {
  const { resultData, toTop, isLoadComplete } = screen.devices.state;
  const { showAll, showError } = screen.menu.state;
  const scroll = useRef<ScrollViewInstance>(null);
  useEffect(() => {
    if (toTop) scroll.current?.scrollTo({ y: 0, animated: true });
  }, [toTop]);

  // With a filter every report may change which tiles are to be seen.
  if (!showAll || showError) live.draws.get();
  const rows = layRows(resultData.filter(device => screen.menu.isShown(device)));
  const last = rows.at(-1);
  const end = last ? last.top + last.height : 0;
  const full = last ? end + footer : 0;
  const moved = useSettling(
    rows.flatMap(({ devices, top }) => devices.map(({ businessId: id }, column) => ({ id, top, column }))),
    end,
  );
  const { start, height, scrolling } = useScrollWindow(full, step);
  const from = start - margin;
  const to = start + step + height + margin;
  if (!rows.length && isLoadComplete && !resultData.some(isAwaited))
    return (
      <View style={styles.none}>
        <Empty picture="devices" lines={[t('暂无数据')]} />
      </View>
    );
  return (
    <ScrollView ref={scroll} style={styles.grid} {...scrolling} testID="devices">
      <View style={{ height: full }}>
        {rows
          .filter(row => row.top + row.height > from && row.top < to)
          .map(({ devices, top }) => (
            <View key={devices[0]!.businessId} style={[styles.row, { top }]}>
              {devices.map(device => (
                <SettlingRow key={device.businessId} style={styles.place} settles={moved.has(device.businessId)}>
                  <TileView record={device} screen={screen} />
                </SettlingRow>
              ))}
              {devices.length === 1 && classOf(devices[0]!) !== 'multiChannelClassId' ? <NoTile /> : null}
            </View>
          ))}
      </View>
    </ScrollView>
  );
});

/** Nobody knows yet whether a filter will show it. */
const isAwaited = (device: DeviceRecord) => classOf(device) !== 'speaker' && live.of(device.macAddress).unknown;

/** Lets the last row scroll clear of the raised button. */
const footer = 48;

const styles = StyleSheet.create({
  grid: { flex: 1 },
  none: { flex: 1, justifyContent: 'center', paddingBottom: 60 },
  place: { flex: 1, flexDirection: 'row' },
  row: { position: 'absolute', left: gutter, right: gutter, flexDirection: 'row', gap: gutter },
});
