/** Draws the values in a tile: chips, readings, lines, states and channels. */
// oxlint-disable react/no-array-index-key -- the elements of a tile keep their order, only their values change
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { usePageSize } from '../../../widgets/usePageSize';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font, tones } from '../../../widgets/theme';
import { WorkStateIcon } from '../../kit/page/WorkStateIcon';
import type { WorkState } from '../../kit/readings/workStates';
import type { Channel, Chip, TileLine, Reading, Tile } from './tiles';

const maxColumns = 3;

const formatReading = ({ integer, fraction, symbol }: Reading) =>
  integer + (fraction === undefined ? '' : `.${fraction}`) + symbol;
/** The texts that a screen reader reads after the device's name. */
export const getSpokenTexts = ({ chips, readings, lines, state, channels }: Tile): string[] => [
  ...chips.flatMap(({ text }) => text ?? []),
  ...readings.map(formatReading),
  ...lines.map(({ text, endText = '' }) => `${text} ${endText}`),
  ...(state ? [t(state.text)] : []),
  ...channels.flatMap(channel => [
    channel.name,
    channel.chip?.text ?? '',
    formatReading(channel.reading),
    channel.state ? t(channel.state.text) : '',
  ]),
];

export const TileContent = ({ tile: { readings, lines, icon, state, channels, hasOpenButton } }: { tile: Tile }) => (
  <>
    {readings.map((reading, n) => (
      <ReadingView key={n} {...reading} small={readings.length > 1 || reading.integer.length > 3} />
    ))}
    {lines.length ? (
      <View style={styles.lines}>
        {lines.map((line, n) => (
          <LineView key={n} {...line} small={hasOpenButton} />
        ))}
      </View>
    ) : null}
    {icon ? (
      <View style={styles.centeredIcon}>
        <Icon name={icon} size={40} color={colors.quiet} />
      </View>
    ) : null}
    {state ? <StateView {...state} /> : null}
    {channels.length > maxColumns ? (
      <ChannelRows channels={channels} />
    ) : (
      channels.map((channel, n) => <ChannelView key={n} {...channel} last={n === channels.length - 1} />)
    )}
  </>
);

export const OfflineIcon = () => (
  <View style={styles.centeredIcon}>
    <Icon name="wifiOff" size={34} color={colors.faint} />
  </View>
);

export function ChipView({ text, icon, tone }: Chip) {
  const { color, backgroundColor } = tones[tone];
  return (
    <View style={[styles.chip, useSizes().chip, { backgroundColor }, tone === 'quiet' && styles.quietChip]}>
      {icon ? <Icon name={icon} size={13} color={color} /> : null}
      {text ? (
        <Text numberOfLines={1} style={[styles.chipText, { color }]}>
          {text}
        </Text>
      ) : null}
    </View>
  );
}

const ReadingView = ({ integer, fraction, symbol, small }: Reading & { small?: boolean }) => {
  const sizes = useSizes();
  return (
    <View style={styles.reading}>
      <Text style={[styles.integer, sizes.integer, small && [styles.integerSmall, sizes.integerSmall]]}>
        {integer}
        {fraction === undefined ? '' : '.'}
      </Text>
      <View style={styles.fractionBox}>
        <Text style={styles.symbol}>{symbol}</Text>
        {fraction === undefined ? null : <Text style={styles.fraction}>{fraction}</Text>}
      </View>
    </View>
  );
};

const LineView = ({ text, endText, tone, small }: TileLine & { small?: boolean }) => {
  const color = tone && { color: tones[tone].color };
  const sizes = useSizes();
  return (
    <View style={styles.line}>
      <Text
        numberOfLines={1}
        style={[
          styles.lineText,
          sizes.lineText,
          endText !== undefined && styles.lineSmall,
          small && styles.lineFooter,
          color,
        ]}
      >
        {text}
      </Text>
      {endText === undefined ? null : <Text style={[styles.lineText, styles.lineSmall, color]}>{endText}</Text>}
    </View>
  );
};

const workTones = { warm: tones.accent, cool: tones.cool };

const StateIcon = ({ icon, activity, size = 24 }: WorkState & { size?: number }) => (
  <WorkStateIcon {...{ icon, activity, size }} color={activity && workTones[activity].color} />
);

const StateView = (state: WorkState) => (
  <View style={styles.state}>
    <StateIcon {...state} size={28} />
    <Text numberOfLines={2} style={[styles.stateText, state.activity && { color: workTones[state.activity].color }]}>
      {t(state.text)}
    </Text>
  </View>
);

const ChannelView = ({ name, chip, reading, state, isRelayOn, last }: Channel & { last: boolean }) => (
  <View style={[styles.channel, !last && styles.divided]}>
    {chip ? <ChipView {...chip} /> : null}
    <ReadingView {...reading} small />
    <View style={styles.channelState}>
      {state ? <StateIcon {...state} /> : null}
      {isRelayOn === undefined ? null : <Icon name="radio" size={24} color={isRelayOn ? colors.good : colors.bad} />}
    </View>
    <Text numberOfLines={1} style={styles.channelName}>
      {name}
    </Text>
  </View>
);

/** Shows the channels as small cells in two rows. Used if there are too many to give each one a column. */
function ChannelRows({ channels }: { channels: readonly Channel[] }) {
  const columnCount = Math.ceil(channels.length / 2);
  return (
    <View style={styles.cells}>
      {channels.map(({ name, chip, reading, state, isRelayOn }, n) => (
        <View
          key={n}
          style={[styles.cell, { width: `${100 / columnCount}%` }, (n + 1) % columnCount > 0 && styles.divided]}
        >
          <Text numberOfLines={1} style={[styles.cellChip, chip && { color: tones[chip.tone].color }]}>
            {chip?.text}
          </Text>
          <Text style={styles.cellReading}>{formatReading(reading)}</Text>
          <View style={styles.cellFoot}>
            {state ? <StateIcon {...state} size={14} /> : null}
            {isRelayOn === undefined ? null : (
              <Icon name="radio" size={14} color={isRelayOn ? colors.good : colors.bad} />
            )}
            <Text numberOfLines={1} style={styles.cellName}>
              {name}
            </Text>
          </View>
        </View>
      ))}
    </View>
  );
}

const usualSizes = StyleSheet.create({
  chip: { paddingHorizontal: 6 },
  integer: { fontSize: font.huge },
  integerSmall: { fontSize: font.large },
  lineText: { fontSize: font.title },
});
/** On narrow phones, large readings would overlap with the button on the tile. */
const narrowSizes = StyleSheet.create({
  chip: { paddingHorizontal: 4 },
  integer: { fontSize: font.large },
  integerSmall: { fontSize: font.large },
  lineText: { fontSize: font.text },
});
const useSizes = () => (usePageSize().isNarrow ? narrowSizes : usualSizes);

const center = { alignItems: 'center', justifyContent: 'center' } as const;
const styles = StyleSheet.create({
  chip: {
    height: 18,
    maxWidth: '100%',
    borderRadius: 9,
    flexDirection: 'row',
    gap: 3,
    ...center,
  },
  // The chip extends beyond the card, where its usual background would look like that of the page.
  quietChip: { backgroundColor: colors.line },
  chipText: { fontSize: font.tiny, lineHeight: 15, fontWeight: '600' },
  reading: { flexDirection: 'row', alignItems: 'center' },
  integer: { lineHeight: 42, fontVariant: ['tabular-nums'] },
  integerSmall: { lineHeight: 34 },
  fractionBox: { paddingLeft: 1 },
  symbol: { fontSize: font.small, lineHeight: 15, color: colors.quiet },
  fraction: { fontSize: font.text, lineHeight: 18, fontVariant: ['tabular-nums'] },
  lines: { flex: 1, gap: 4 },
  // On narrow phones, the second value moves below the first.
  line: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', columnGap: 4 },
  lineText: { fontWeight: '500', fontVariant: ['tabular-nums'] },
  lineFooter: { fontSize: font.text, lineHeight: 20 },
  lineSmall: { fontSize: font.tiny, lineHeight: 18, fontWeight: '600' },
  centeredIcon: { flex: 1, alignItems: 'center' },
  // Next to a long reading, a long text needs two lines.
  state: { flexShrink: 1, alignItems: 'center', gap: 3 },
  stateText: { fontSize: font.tiny, lineHeight: 13, textAlign: 'center', color: colors.quiet },
  channel: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 2, height: 108 },
  divided: { borderRightWidth: 1, borderRightColor: colors.line },
  cells: { flex: 1, flexDirection: 'row', flexWrap: 'wrap', rowGap: 6, marginHorizontal: -6 },
  cell: { alignItems: 'center' },
  cellChip: { height: 14, maxWidth: '100%', fontSize: font.tiny, lineHeight: 14, fontWeight: '600' },
  cellReading: { fontSize: font.text, lineHeight: 20, fontVariant: ['tabular-nums'] },
  cellFoot: { maxWidth: '100%', flexDirection: 'row', alignItems: 'center', gap: 2 },
  cellName: { flexShrink: 1, fontSize: font.tiny, lineHeight: 15, color: colors.quiet },
  channelState: { height: 26, justifyContent: 'center' },
  channelName: { fontSize: font.small, lineHeight: 16, color: colors.quiet, maxWidth: '100%' },
});
