/** A sheet with one row for each choice; there may be hundreds. */
import { StyleSheet } from 'react-native';

import { useColumn } from '../../../widgets/column';
import { Sheet, type SheetProps } from '../../../widgets/overlay/Sheet';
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

const row = ({ label, marked, pick }: Pickable, place: number) => (
  <Touch key={place} role="radio" on={marked} onPress={pick} style={styles.row}>
    <Text style={[styles.label, marked && styles.marked]}>{label}</Text>
    {marked ? <PowerIcons.CheckIcon /> : null}
  </Touch>
);

export function PickerSheet({ rows, ...sheet }: Pick<SheetProps, 'title' | 'onClose'> & { rows: Pickable[] }) {
  const { height } = useColumn();
  return (
    <Sheet visible {...sheet}>
      <WindowedList
        items={rows}
        heightOf={() => rowHeight}
        row={row}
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
