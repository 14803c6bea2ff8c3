/** The three rows of small cells on a supply's panel: status, tiles and readings. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { AuroraStyleView } from '../../../widgets/AuroraStyleView';
import { Card } from '../../../widgets/Page';
import { Picture } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { type Cell, cells, readingCells } from './cells';
import type { SupplyScreen } from './SupplyScreen';

interface Props {
  screen: SupplyScreen;
}

/** A button, a switch or only something to read, as the cell has it. */
function Frame({ cell, style, children }: { cell: Cell; style: StyleProp<ViewStyle>; children: ReactNode }) {
  const { id, label, text, on, tap } = cell;
  const name = text ? `${label} ${text}` : label;
  return tap ? (
    <Touch label={name} role={on === undefined ? 'button' : 'switch'} on={on} onPress={tap} style={style} testID={id}>
      {children}
    </Touch>
  ) : (
    <View accessible role="group" aria-label={name} style={style} testID={id}>
      {children}
    </View>
  );
}

export const StatusBar = observer(({ screen }: Props) => {
  const output = cells.output(screen);
  return (
    <Card style={styles.bar}>
      <Frame cell={output} style={[styles.output, { backgroundColor: colors[output.tone ?? 'quiet'] }]}>
        <Text numberOfLines={1} style={styles.outputText}>
          {output.text}
        </Text>
      </Frame>
      {screen.statusCells.map(cell => (
        <Frame key={cell.id} cell={cell} style={styles.status}>
          {cell.picture ? (
            <Picture name={cell.picture} size={26} color={colors[cell.tone ?? 'quiet']} />
          ) : (
            <View style={[styles.badge, cell.tone === 'bad' && styles.alarm]}>
              <Text
                style={[styles.badgeText, { color: colors[cell.tone === 'bad' ? 'card' : (cell.tone ?? 'quiet')] }]}
              >
                {cell.text}
              </Text>
            </View>
          )}
        </Frame>
      ))}
    </Card>
  );
});

function TileFace({ label, text, picture, tone = 'accent' }: Cell) {
  const drawn = (size: number) => picture && <Picture name={picture} size={size} color={colors[tone]} />;
  return (
    <>
      {text ? (
        <Text numberOfLines={1} style={styles.tileText}>
          {text}
        </Text>
      ) : (
        drawn(26)
      )}
      <View style={styles.caption}>
        {text ? drawn(13) : null}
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
      <Frame key={cell.id} cell={cell} style={styles.tile}>
        {cell.running ? <AuroraStyleView /> : <TileFace {...cell} />}
      </Frame>
    ))}
  </View>
));

export const Readings = observer(({ screen }: Props) => (
  <Card style={styles.readings}>
    {readingCells(screen).map((row, n) => (
      <View key={row[0]?.id} style={[styles.readingRow, n > 0 && styles.lineAbove]}>
        {row.map(cell => (
          <Frame key={cell.id} cell={cell} style={styles.reading}>
            <Text style={styles.label}>{cell.label}</Text>
            <Text numberOfLines={1} style={styles.readingText}>
              {cell.text}
            </Text>
          </Frame>
        ))}
      </View>
    ))}
  </Card>
));

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center', paddingVertical: 10, paddingLeft: 10, paddingRight: 4 },
  output: {
    flex: 2.8,
    height: 46,
    marginRight: 4,
    borderRadius: radius.button,
    alignItems: 'center',
    justifyContent: 'center',
  },
  outputText: { color: colors.card, fontSize: 15, fontWeight: '700' },
  status: { flex: 1, height: 46, alignItems: 'center', justifyContent: 'center' },
  badge: { paddingVertical: 4, borderRadius: 7 },
  alarm: { paddingHorizontal: 4, backgroundColor: colors.bad },
  badgeText: { fontSize: 13, fontWeight: '700' },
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
  tileText: { fontSize: 14, lineHeight: 26, fontWeight: '600', fontVariant: ['tabular-nums'] },
  caption: { flexDirection: 'row', alignItems: 'center', gap: 1 },
  label: { color: colors.quiet, fontSize: 12 },
  readings: { paddingHorizontal: 8 },
  readingRow: { flexDirection: 'row' },
  lineAbove: { borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: colors.line },
  reading: { flex: 1, alignItems: 'center', gap: 4, paddingVertical: 12 },
  readingText: { fontSize: 15, fontWeight: '600', fontVariant: ['tabular-nums'] },
});
