/** The header and the rows of a table. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';

export interface Column {
  /** A fixed width. */
  width?: number;
  /** The share of the width that the columns with a fixed width leave. */
  flex?: number;
  align: 'left' | 'center' | 'right';
}

interface RowProps {
  columns: readonly Column[];
  /** A text or an element for each column. */
  cells: readonly ReactNode[];
}

const flexAlignments = { left: 'flex-start', center: 'center', right: 'flex-end' } as const;

const TableLine = ({ columns, cells, isHeader }: RowProps & { isHeader?: true }) => (
  <View style={[styles.line, isHeader && styles.head]}>
    {columns.map(({ align, ...size }, n) => (
      // oxlint-disable-next-line react/no-array-index-key -- columns never move
      <View key={n} style={{ ...size, alignItems: flexAlignments[align] }}>
        {typeof cells[n] === 'string' ? (
          <Text style={[styles.text, isHeader && styles.headText, { textAlign: align }]}>{cells[n]}</Text>
        ) : (
          cells[n]
        )}
      </View>
    ))}
  </View>
);

export const TableHeader = (props: RowProps) => <TableLine {...props} isHeader />;
export const TableRow = (props: RowProps) => <TableLine {...props} />;

const styles = StyleSheet.create({
  line: { minHeight: 40, paddingVertical: 4, flexDirection: 'row', alignItems: 'center', gap: 4 },
  head: { minHeight: 36, marginHorizontal: -8, paddingHorizontal: 8, borderRadius: 8, backgroundColor: colors.page },
  text: { maxWidth: '100%', fontSize: font.small, fontVariant: ['tabular-nums'] },
  headText: { color: colors.quiet, fontSize: font.small },
});
