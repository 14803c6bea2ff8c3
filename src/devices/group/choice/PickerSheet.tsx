/** A sheet with a list of options. There may be hundreds, so only the visible rows are rendered. */
import { StyleSheet } from 'react-native';

import { usePageSize } from '../../../widgets/usePageSize';
import { Sheet, type SheetProps } from '../../../widgets/overlay/Sheet';
import { useRecentlyMovedRows } from '../../../widgets/useRecentlyMoved';
import { TapGuardedRow } from '../../../widgets/TapGuardedRows';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { WindowedList } from '../../../widgets/WindowedList';
import { PowerIcons } from '../PowerIcons';

export interface PickerOption {
  label: string;
  selected: boolean;
  onSelect: () => void;
}

const rowHeight = 50;

const Row = ({ label, selected, onSelect }: PickerOption) => (
  <Touch role="radio" on={selected} onPress={onSelect} style={styles.row}>
    <Text style={[styles.label, selected && styles.selected]}>{label}</Text>
    {selected ? <PowerIcons.CheckIcon /> : null}
  </Touch>
);

export function PickerSheet({ rows, ...sheet }: Pick<SheetProps, 'title' | 'onClose'> & { rows: PickerOption[] }) {
  const { height } = usePageSize();
  const moved = useRecentlyMovedRows(rows.map(({ label }) => label));
  return (
    <Sheet visible {...sheet}>
      <WindowedList
        items={rows}
        getItemHeight={() => rowHeight}
        renderItem={(row, index) => (
          <TapGuardedRow key={index} ignoresTaps={moved.has(row.label)}>
            <Row {...row} />
          </TapGuardedRow>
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
  selected: { color: colors.accentDeep, fontWeight: '600' },
});
