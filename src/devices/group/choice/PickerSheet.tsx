/** A sheet with one row for each choice; there may be hundreds. */
import { StyleSheet } from 'react-native';

import { useColumn } from '../../../widgets/column';
import { Sheet, type SheetProps } from '../../../widgets/overlay/Sheet';
import { useSettling } from '../../../widgets/settling';
import { SettlingRow } from '../../../widgets/SettlingRows';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { WindowedList } from '../../../widgets/WindowedList';
import { PowerIcons } from '../PowerIcons';

export interface Pickable {
  label: string;
  marked: boolean;
  pick: () => void;
}

const rowHeight = 50;

const Row = ({ label, marked, pick }: Pickable) => (
  <Touch role="radio" on={marked} onPress={pick} style={styles.row}>
    <Text style={[styles.label, marked && styles.marked]}>{label}</Text>
    {marked ? <PowerIcons.CheckIcon /> : null}
  </Touch>
);

export function PickerSheet({ rows, ...sheet }: Pick<SheetProps, 'title' | 'onClose'> & { rows: Pickable[] }) {
  const { height } = useColumn();
  const moved = useSettling(
    rows.map(({ label: id }, top) => ({ id, top })),
    rows.length,
  );
  return (
    <Sheet visible {...sheet}>
      <WindowedList
        items={rows}
        heightOf={() => rowHeight}
        row={(row, place) => (
          <SettlingRow key={place} settles={moved.has(row.label)}>
            <Row {...row} />
          </SettlingRow>
        )}
        style={{ maxHeight: 0.65 * height }}
        testID="picker"
      />
    </Sheet>
  );
}

const styles = StyleSheet.create({
  row: {
    height: rowHeight,
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: 4,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.line,
  },
  label: { flex: 1, fontSize: font.text },
  marked: { color: colors.accentDeep, fontWeight: '600' },
});
