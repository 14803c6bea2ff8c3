/** The rows of small cells on the panel of a supply: status, tiles and readings. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { AuroraStyleView } from '../../../widgets/brand/AuroraStyleView';
import { Card } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font, radius } from '../../../widgets/theme';
import { type Cell, CellBar, CellFrame } from '../CellBar';
import { cells, createReadingCells } from './cells';
import type { SupplyScreen } from './SupplyScreen';

interface Props {
  screen: SupplyScreen;
}

export const StatusRow = observer(({ screen }: Props) => (
  <CellBar cells={[cells.output(screen), ...screen.statusCells]} />
));

function TileContent({ label, text, icon, tone = 'accent' }: Cell) {
  const renderIcon = (size: number) => icon && <Icon name={icon} size={size} color={colors[tone]} />;
  return (
    <>
      {text ? (
        <Text numberOfLines={1} style={styles.tileText}>
          {text}
        </Text>
      ) : (
        renderIcon(26)
      )}
      <View style={styles.caption}>
        {text ? renderIcon(13) : null}
        <Text numberOfLines={1} style={styles.label}>
          {label}
        </Text>
      </View>
    </>
  );
}

export const TileRow = observer(({ screen }: Props) => (
  <View style={styles.tiles}>
    {screen.tiles.map(cell => (
      <CellFrame key={cell.id} cell={cell} style={styles.tile}>
        {cell.isAnimated ? <AuroraStyleView /> : <TileContent {...cell} />}
      </CellFrame>
    ))}
  </View>
));

export const ReadingRows = observer(({ screen }: Props) => (
  <Card style={styles.readings}>
    {createReadingCells(screen).map((row, n) => (
      <View key={row[0]?.id} style={[styles.readingRow, n > 0 && styles.lineAbove]}>
        {row.map(cell => (
          <CellFrame key={cell.id} cell={cell} style={[styles.reading, { minWidth: `${99 / row.length}%` }]}>
            <Text style={styles.label}>{cell.label}</Text>
            <Text numberOfLines={1} style={styles.readingText}>
              {cell.text}
            </Text>
          </CellFrame>
        ))}
      </View>
    ))}
  </Card>
));

const styles = StyleSheet.create({
  tiles: { flexDirection: 'row', gap: 8 },
  tile: {
    flex: 1,
    height: 78,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    borderRadius: radius.card,
    backgroundColor: colors.card,
  },
  tileText: { fontSize: font.small, lineHeight: 26, fontWeight: '600', fontVariant: ['tabular-nums'] },
  caption: { flexDirection: 'row', alignItems: 'center', gap: 1 },
  label: { color: colors.quiet, fontSize: font.small },
  readings: { paddingHorizontal: 8 },
  // The counters get longer over time, so they wrap when they no longer fit side by side.
  readingRow: { flexDirection: 'row', flexWrap: 'wrap' },
  lineAbove: { borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: colors.line },
  reading: { flexGrow: 1, alignItems: 'center', gap: 4, paddingHorizontal: 3, paddingVertical: 12 },
  readingText: { fontSize: font.text, fontWeight: '600', fontVariant: ['tabular-nums'] },
});
