/** A sheet with one row for each choice; there may be hundreds. */
import { FlatList, StyleSheet, useWindowDimensions } from 'react-native';

import { Sheet, type SheetProps } from '../../../widgets/overlay/Sheet';
import { Picture } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';

export interface Pickable {
  label: string;
  marked: boolean;
  pick: () => void;
}

const rowHeight = 50;
const getItemLayout = (_: unknown, index: number) => ({ index, length: rowHeight, offset: index * rowHeight });
const place = (_: unknown, index: number) => String(index);

const renderItem = ({ item: { label, marked, pick } }: { item: Pickable }) => (
  <Touch role="radio" on={marked} onPress={pick} style={styles.row}>
    <Text style={[styles.label, marked && styles.marked]}>{label}</Text>
    {marked ? <Picture name="check" size={20} color={colors.accent} /> : null}
  </Touch>
);

export function PickerSheet({ rows, ...sheet }: Pick<SheetProps, 'title' | 'onClose'> & { rows: Pickable[] }) {
  const { height } = useWindowDimensions();
  return (
    <Sheet visible {...sheet}>
      <FlatList
        data={rows}
        renderItem={renderItem}
        keyExtractor={place}
        getItemLayout={getItemLayout}
        initialNumToRender={12}
        windowSize={5}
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
  label: { flex: 1, fontSize: 16 },
  marked: { color: colors.accentDeep, fontWeight: '600' },
});
