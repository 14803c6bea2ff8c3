/** Draws any tile: the frame that all have, and in it what the model names. */
// oxlint-disable react/no-array-index-key -- a place in a tile stays what it is while its value changes
import { Component, memo, type ReactNode, useCallback, useState, useSyncExternalStore } from 'react';
import { StyleSheet, View } from 'react-native';

import { Pulse } from '../../platform/display/Pulse';
import { t } from '../../shell/i18n';
import { ifLost } from '../../shell/links/early';
import { useColumn } from '../../widgets/column';
import { Picture } from '../../widgets/Picture';
import { Text } from '../../widgets/Text';
import { colors, font, radius, tones as looks } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { WorkPicture } from '../kit/page/WorkPicture';
import type { WorkState } from '../kit/readings/workStates';
import type { DeviceRecord } from '../record';
import type { DeviceList } from './DeviceList';
import { type Live, live } from './live';
import {
  type Channel,
  type Chip,
  type Control,
  type Line,
  type PwmState,
  type Reading,
  type Tile,
  tileOf,
  type Tone,
} from './tiles';

/**
 * Up to three channels stand side by side as ChannelView columns. From the fourth on, Body hands
 * them all to ChannelRows instead.
 */
const mostColumns = 3;
/**
 * The fixed height of an ordinary card. It does not grow with its content, so whatever is added to
 * a tile has to fit into this.
 */
export const tileHeight = 120;
/**
 * Replaces tileHeight on tiles marked wide, because styles.wide comes after styles.card in the
 * Frame's style list.
 */
export const wideTileHeight = 150;

/**
 * What every layer from TileView down to Frame passes on. The screen is handed to each tap, so the
 * tiles themselves hold no reference to a list.
 */
interface TileProps {
  record: DeviceRecord;
  screen: DeviceList;
}

/** Drawn anew when its own device has changed, and only then. */
export const TileView = memo(function TileView({ record, screen }: TileProps) {
  const mac = record.macAddress;
  // React subscribes again whenever it gets another function here, so this one stays the same
  // until the MAC changes. What live.watch returns is the unsubscribe function React calls.
  const watch = useCallback((redraw: () => void) => live.watch(mac, redraw), [mac]);
  // The snapshot must be the same object as long as nothing has changed, or React would render
  // without end. live.of keeps its object until draw() drops it, and draw() drops it before it
  // calls the watchers, so a redraw finds a new one.
  const now = useSyncExternalStore(watch, () => live.of(mac));
  // The key gives another device in the same place a new fence and new state below it, so a choice
  // held in RunButton can't pass from one device to the next. Drawn has to be a child: a fence
  // catches only what is thrown below it.
  return (
    <TileFence key={mac} now={now} record={record} screen={screen}>
      <Drawn now={now} record={record} screen={screen} />
    </TileFence>
  );
});

/** Devices may say anything: what can't be drawn costs one tile its content, until the next report. */
class TileFence extends Component<TileProps & { now: Live; children: ReactNode }, { broken: boolean; now?: Live }> {
  /**
   * The state remembers the Live it was last given. It starts without one, so the first render
   * stores it.
   */
  override state: { broken: boolean; now?: Live } = { broken: false };
  /**
   * Sets only the flag; React merges it into the state, and the remembered Live stays. That is how
   * the fence knows which report could not be drawn.
   */
  static getDerivedStateFromError = () => ({ broken: true });
  /**
   * Runs before every render. Say report A throws: the state is A and broken, and further renders
   * with A keep the warning. When draw() leads to a new object B, broken is cleared and the
   * children are tried once more.
   */
  static getDerivedStateFromProps = ({ now }: { now: Live }, state: { now?: Live }) =>
    now === state.now ? null : { now, broken: false };
  override render() {
    const { children, record, screen } = this.props;
    if (!this.state.broken) return children;
    // Frame and wordsOf go through these lists without asking whether they exist, so each must be
    // there, if empty. An error thrown by the replacement itself would go past this fence to
    // whatever is above it.
    const nothing = { chips: [], readings: [], lines: [], channels: [], tools: [] };
    // With online set to true the Frame does not take the tile for an absent device; otherwise,
    // having no lines, it would show the Offline picture in place of the warning. A tap still
    // opens the device.
    return (
      <Frame
        tile={{ ...nothing, online: true, name: record.nickName, picture: 'warning' }}
        record={record}
        screen={screen}
      />
    );
  }
}

/**
 * A component of its own so that tileOf runs below the fence; called in TileView, its errors would
 * not be caught there.
 */
function Drawn({ now, record, screen }: TileProps & { now: Live }) {
  const tile = tileOf(record, now);
  // When tileOf gives no tile, an empty place is drawn, so the neighbours in the row keep their
  // width.
  return tile ? <Frame tile={tile} record={record} screen={screen} /> : <NoTile />;
}

/** A place in a row that stays empty. */
export const NoTile = () => <View style={styles.noTile} />;

/**
 * The one place where a tone becomes colours, for chips, lines, states, tools, output buttons and
 * the ground of a card. The Record type makes the compiler ask for an entry as soon as a Tone is
 * added.
 */
const tones: Record<Tone, { color: string; backgroundColor: string }> = {
  good: looks.green,
  bad: looks.red,
  warm: looks.accent,
  cool: looks.blue,
  teal: looks.teal,
  violet: looks.violet,
  // On the page's own ground.
  quiet: { color: colors.quiet, backgroundColor: colors.line },
};

/**
 * The Touch that opens the device holds chips, name and body. The control and the footer are its
 * siblings, placed over it, so that a tap on them runs their own action and doesn't open the page.
 */
function Frame({ tile, record, screen }: TileProps & { tile: Tile }) {
  const { online, unknown, name, chips, control, tools } = tile;
  // A device just asked is neither online nor away and is not greyed yet. An away tile that still
  // has lines goes on showing them; only without lines does the Offline picture take the body's
  // place.
  const away = !online && !unknown;
  const open = () => screen.openDevice(record);
  const sizes = useSizes();
  // Later styles win: a ground colour covers the offline background. An alarm only colours the
  // border, which is there all the time, transparent, so nothing moves when it comes or goes.
  return (
    <View
      testID={`tile-${record.macAddress}`}
      style={[
        styles.card,
        tile.wide && styles.wide,
        away && styles.offline,
        tile.alarm && styles.alarm,
        tile.ground && { backgroundColor: tones[tile.ground].backgroundColor },
      ]}
    >
      <Touch label={[name, ...wordsOf(tile)].join(' ')} onPress={open} style={styles.open}>
        <View style={styles.chips}>
          {chips.map((chip, n) => (
            <ChipView key={n} {...chip} />
          ))}
        </View>
        <View style={styles.head}>
          <View style={[styles.bar, online && styles.barOnline]} />
          <Text numberOfLines={1} style={[styles.name, away && styles.nameOffline]}>
            {name}
          </Text>
        </View>
        <View style={[styles.body, control && styles.besideControl, tile.footer && styles.aboveFooter]}>
          {away && !tile.lines.length ? <Offline /> : <Body tile={tile} />}
        </View>
      </Touch>
      {control ? (
        <View style={styles.control}>
          <ControlView control={control} name={name} screen={screen} testID={`toggle-${record.macAddress}`} />
        </View>
      ) : null}
      {tools.length ? (
        <View style={[styles.footer, !tile.footer && styles.footerEnd]}>
          {tools.map(({ picture, label, tone, tap }) => (
            <Touch
              key={picture}
              label={`${t(label)} ${name}`}
              onPress={() => tap(screen)}
              reach={6}
              style={styles.tool}
              testID={`${picture}-${record.macAddress}`}
            >
              <Picture
                name={picture}
                size={20}
                color={tone ? tones[tone].color : online ? colors.quiet : colors.faint}
              />
            </Touch>
          ))}
          {tile.footer ? (
            <Touch onPress={open} label={`${t('SC1000123')} ${name}`} reach={6} style={[styles.operate, sizes.operate]}>
              <Text style={styles.operateText}>{t('SC1000123')}</Text>
            </Touch>
          ) : null}
        </View>
      ) : null}
    </View>
  );
}

/**
 * Joins a reading into one text: 23, 5 and ℃ become 23.5℃. Only a fraction that is undefined drops
 * the point; a fraction of 0 keeps it. Both the spoken label and the small cells of ChannelRows
 * use this.
 */
const written = ({ integer, fraction, symbol }: Reading) =>
  integer + (fraction === undefined ? '' : `.${fraction}`) + symbol;
/** What a screen reader says behind the name. */
const wordsOf = ({ chips, readings, lines, state, channels }: Tile): string[] => [
  ...chips.flatMap(({ text }) => text ?? []),
  ...readings.map(written),
  ...lines.map(({ text, aside = '' }) => `${text} ${aside}`),
  ...(state ? [t(state.text)] : []),
  ...channels.flatMap(one => [
    one.name,
    one.chip?.text ?? '',
    written(one.reading),
    one.state ? t(one.state.text) : '',
  ]),
];

/**
 * Text and picture may each be missing, and the tone colours both. The side padding comes only
 * from useSizes, as styles.chip has none.
 */
const ChipView = ({ text, picture, tone }: Chip) => (
  <View style={[styles.chip, useSizes().chip, { backgroundColor: tones[tone].backgroundColor }]}>
    {picture ? <Picture name={picture} size={13} color={tones[tone].color} /> : null}
    {text ? (
      <Text numberOfLines={1} style={[styles.chipText, { color: tones[tone].color }]}>
        {text}
      </Text>
    ) : null}
  </View>
);

const Offline = () => (
  <View style={styles.picture}>
    <Picture name="wifiOff" size={34} color="#d5d9df" />
  </View>
);

/**
 * A reading is drawn large only if it stands alone and its integer has at most three characters,
 * the sign included: 230 and -12 are large, 1250 is small. Of the channel columns, the last gets
 * no dividing line.
 */
const Body = ({ tile: { readings, lines, picture, state, channels, footer } }: { tile: Tile }) => (
  <>
    {readings.map((reading, n) => (
      <ReadingView key={n} {...reading} small={readings.length > 1 || reading.integer.length > 3} />
    ))}
    {lines.length ? (
      <View style={styles.lines}>
        {lines.map((line, n) => (
          <LineView key={n} {...line} small={footer} />
        ))}
      </View>
    ) : null}
    {picture ? (
      <View style={styles.picture}>
        <Picture name={picture} size={40} color={colors.quiet} />
      </View>
    ) : null}
    {state ? <StateView {...state} /> : null}
    {channels.length > mostColumns ? (
      <ChannelRows channels={channels} />
    ) : (
      channels.map((channel, n) => <ChannelView key={n} {...channel} last={n === channels.length - 1} />)
    )}
  </>
);

/**
 * The point belongs to the large integer text, while the fraction stands under the symbol in a
 * column beside it. So 23.5℃ shows a large 23. followed by ℃ above a 5.
 */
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

const LineView = ({ text, aside, tone, small }: Line & { small?: boolean }) => {
  // Without a tone this is undefined, which React Native skips in a style list, and the text keeps
  // its usual colour.
  const color = tone && { color: tones[tone].color };
  const sizes = useSizes();
  // The order of styles matters here. A line with an aside gets the small form, but above a footer
  // lineFooter comes later and sets its size again, while the aside stays small. An empty aside
  // still counts as one; only undefined means none.
  return (
    <View style={styles.line}>
      <Text
        numberOfLines={1}
        style={[
          styles.lineText,
          sizes.lineText,
          aside !== undefined && styles.lineSmall,
          small && styles.lineFooter,
          color,
        ]}
      >
        {text}
      </Text>
      {aside === undefined ? null : <Text style={[styles.lineText, styles.lineSmall, color]}>{aside}</Text>}
    </View>
  );
};

/**
 * The field active is both the flag and the tone: if it is set, it picks the colour. The size is
 * 24 in a channel column, 28 in StateView and 14 in the cells.
 */
const StatePicture = ({ picture, active, size = 24 }: WorkState & { size?: number }) => (
  <WorkPicture {...{ picture, active, size }} color={active && tones[active].color} />
);

/**
 * The text of a state is a key for t, not words to show. The tone's colour comes last, over the
 * quiet one.
 */
const StateView = (state: WorkState) => (
  <View style={styles.state}>
    <StatePicture {...state} size={28} />
    <Text
      numberOfLines={1}
      style={[styles.stateText, useSizes().stateText, state.active && { color: tones[state.active].color }]}
    >
      {t(state.text)}
    </Text>
  </View>
);

/**
 * A relay has three cases: undefined draws nothing, true the good colour, false the bad one. The
 * box around the pictures keeps its height of 26 even when it is empty.
 */
const ChannelView = ({ name, chip, reading, state, relay, last }: Channel & { last: boolean }) => (
  <View style={[styles.channel, !last && styles.divided]}>
    {chip ? <ChipView {...chip} /> : null}
    <ReadingView {...reading} small />
    <View style={styles.channelState}>
      {state ? <StatePicture {...state} /> : null}
      {relay === undefined ? null : <Picture name="radio" size={24} color={relay ? colors.good : colors.bad} />}
    </View>
    <Text numberOfLines={1} style={styles.channelName}>
      {name}
    </Text>
  </View>
);

/** Channels that are too many for a column each: two rows of small cells. */
function ChannelRows({ channels }: { channels: readonly Channel[] }) {
  // The first row takes the odd channel: 5 channels give 3 across, each a third wide, then 2
  // below. With 8 there are 4 across at 25%, and the cells at index 3 and 7, which end their rows,
  // get no dividing line.
  const across = Math.ceil(channels.length / 2);
  // The cells are one list that wraps when a row's widths add up to 100%. The chip's text is drawn
  // even without a chip: its fixed height keeps the readings of a row level.
  return (
    <View style={styles.cells}>
      {channels.map(({ name, chip, reading, state, relay }, n) => (
        <View key={n} style={[styles.cell, { width: `${100 / across}%` }, (n + 1) % across > 0 && styles.divided]}>
          <Text numberOfLines={1} style={[styles.cellChip, chip && { color: tones[chip.tone].color }]}>
            {chip?.text}
          </Text>
          <Text style={styles.cellReading}>{written(reading)}</Text>
          <View style={styles.cellFoot}>
            {state ? <StatePicture {...state} size={14} /> : null}
            {relay === undefined ? null : <Picture name="radio" size={14} color={relay ? colors.good : colors.bad} />}
            <Text numberOfLines={1} style={styles.cellName}>
              {name}
            </Text>
          </View>
        </View>
      ))}
    </View>
  );
}

/**
 * What ControlView and RunButton share. The name ends each label, so that a screen reader tells
 * the same button on two tiles apart.
 */
interface ControlProps {
  name: string;
  screen: DeviceList;
  testID: string;
}

function ControlView({ control, name, screen, testID }: ControlProps & { control: Control }) {
  // A run control needs state, so it has its own component; hooks may not be called behind a
  // condition in here.
  if (control.kind === 'run') return <RunButton control={control} name={name} screen={screen} testID={testID} />;
  // Stands below the run case because that control's tap also needs the state to set, while the
  // others take just the screen.
  const press = () => control.tap(screen);
  // Unlike RunButton, the switch keeps no choice of its own: it shows control.on just as the tile
  // gives it.
  if (control.kind === 'switch')
    return (
      <Touch
        role="switch"
        on={control.on}
        label={`${t('SHOUSHI开关')} ${name}`}
        onPress={press}
        testID={testID}
        reach={8}
        style={[styles.round, control.on && styles.roundOn]}
      >
        <Picture name="power" size={26} color={control.on ? colors.card : colors.quiet} />
      </Touch>
    );
  if (control.kind === 'emergencyStop')
    return (
      <Touch
        label={`${t('INDEXWENDU01急停关闭')} ${name}`}
        onPress={press}
        testID={testID}
        reach={8}
        style={[styles.round, styles.roundStopped]}
      >
        <Pulse>
          <Picture name="emergencyStop" size={30} color={colors.bad} />
        </Pulse>
      </Touch>
    );
  // What is left after the cases above is a control with a tone and lines of text. Another kind
  // needs its own branch before this point. Each line serves as its own key, so the lines of one
  // control must differ.
  const { backgroundColor: ground, color: text } = tones[control.tone];
  return (
    <Touch
      label={`${control.lines.join(' ')} ${name}`}
      onPress={press}
      testID={testID}
      reach={8}
      style={[styles.output, { backgroundColor: ground }]}
    >
      {control.lines.map(line => (
        <Text key={line} style={[styles.outputText, { color: text }]}>
          {line}
        </Text>
      ))}
    </Touch>
  );
}

/**
 * Turns at the tap; what the generator reports counts as soon as it differs from what it reported before, or when the
 * command was lost.
 */
function RunButton({ control, name, screen, testID }: ControlProps & { control: Control & { kind: 'run' } }) {
  const { now, tap } = control;
  // The last report seen, kept only to notice when a different one arrives; it is never drawn.
  const [reported, setReported] = useState(now);
  // What the user has tapped for but the device has not confirmed. Undefined means that the report
  // is shown.
  const [chosen, setChosen] = useState<PwmState>();
  // Compares the values and not the objects, since an equal report in a new object must not undo a
  // tap. Setting state while rendering makes React start this render again at once; storing the
  // new report makes the condition false the second time, which ends the loop.
  if (now.powered !== reported.powered || now.running !== reported.running) {
    setReported(now);
    setChosen(undefined);
  }
  // Everything below goes by this pair, so a second tap before any answer builds on the first one.
  const { powered, running } = chosen ?? now;
  const press = () => {
    // A tap never switches the power off. From off it goes to powered but not running, from there
    // to running, and from running back to powered but not running.
    const next: PwmState = { powered: true, running: powered && !running };
    // Set before the command goes out, so that the button turns without waiting for an answer.
    setChosen(next);
    // The first function is the undo: it drops the choice, and the button falls back to the latest
    // report. The second sends exactly the state that the button now shows.
    ifLost(
      () => setChosen(undefined),
      () => tap(screen, next),
    );
  };
  // The picture shows what is, the label says what a tap does.
  const [picture, label, ground, color] = !powered
    ? (['power', 'SHEBEICAOZUO开机', colors.page, colors.quiet] as const)
    : running
      ? (['play', '停止', '#d7eedf', '#2e9e5b'] as const)
      : (['stop', '启动', '#ffe9d1', '#e08a2c'] as const);
  // The later styles turn the round button into a rounded square and give it the ground of its
  // state.
  return (
    <Touch
      label={`${t(label)} ${name}`}
      onPress={press}
      testID={testID}
      reach={8}
      style={[styles.round, styles.run, { backgroundColor: ground }]}
    >
      <Picture name={picture} size={28} color={color} />
    </Touch>
  );
}

/**
 * Only the sizes that depend on the column are here; all else is in styles. Both sheets need the
 * same keys, as the components read from whichever useSizes returns.
 */
const usualSizes = StyleSheet.create({
  chip: { paddingHorizontal: 6 },
  integer: { fontSize: font.huge },
  integerSmall: { fontSize: font.large },
  lineText: { fontSize: font.title },
  stateText: { fontSize: font.tiny },
  operate: { paddingHorizontal: 12 },
});
/** On the smallest phones the largest readings would run below the switch. */
const narrowSizes = StyleSheet.create({
  chip: { paddingHorizontal: 4 },
  integer: { fontSize: font.large },
  integerSmall: { fontSize: font.large },
  lineText: { fontSize: font.text },
  stateText: { fontSize: font.tiny },
  operate: { paddingHorizontal: 8 },
});
/**
 * A hook, so it must run on every render of the component that uses it. When narrow, large and
 * small integers share one font size and differ only in line height, 42 or 34.
 */
const useSizes = () => (useColumn().narrow ? narrowSizes : usualSizes);

/**
 * Without the const assertion the two values would widen to plain strings, which the style types
 * don't accept where this is spread.
 */
const center = { alignItems: 'center', justifyContent: 'center' } as const;
/**
 * Some numbers depend on each other. A round control ends 61 from the card's inner right edge (11
 * + 50), and the body stops at 67 (11 + 56), leaving 6 between them. The tools reach 36 above the
 * lower edge (6 + 30), which is the padding in aboveFooter. Change such values together.
 */
const styles = StyleSheet.create({
  card: {
    flex: 1,
    height: tileHeight,
    borderRadius: radius.card,
    borderWidth: 1.5,
    borderColor: 'transparent',
    backgroundColor: colors.card,
  },
  // As wide as a card with its frame.
  noTile: { flex: 1, borderWidth: 1.5, borderColor: 'transparent' },
  wide: { height: wideTileHeight },
  offline: { backgroundColor: '#fafbfc' },
  alarm: { borderColor: '#eda59e' },
  open: { flex: 1, paddingTop: 10, paddingHorizontal: 11, borderRadius: radius.card },
  head: { flexDirection: 'row', alignItems: 'center', gap: 6, height: 20 },
  bar: { width: 3, height: 13, borderRadius: 2, backgroundColor: '#d5d9df' },
  barOnline: { backgroundColor: colors.good },
  name: { flex: 1, fontSize: font.small, lineHeight: 20, fontWeight: '600' },
  nameOffline: { color: colors.quiet, fontWeight: '500' },
  // On the card's edge: the whole line is the name's.
  chips: { position: 'absolute', top: -9, right: 12, flexDirection: 'row', gap: 4 },
  chip: {
    height: 18,
    maxWidth: '100%',
    borderRadius: 9,
    flexDirection: 'row',
    gap: 3,
    ...center,
  },
  chipText: { fontSize: font.tiny, lineHeight: 15, fontWeight: '600' },
  body: { flex: 1, flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 6 },
  besideControl: { paddingRight: 56 },
  aboveFooter: { paddingBottom: 36 },
  control: { position: 'absolute', right: 11, bottom: 16 },
  round: { width: 50, height: 50, borderRadius: 25, backgroundColor: colors.page, ...center },
  roundOn: { backgroundColor: colors.accentLit },
  roundStopped: { backgroundColor: colors.badSoft },
  run: { borderRadius: 15 },
  output: { width: 52, height: 52, borderRadius: 14, ...center },
  outputText: { fontSize: font.small, lineHeight: 17, fontWeight: '700' },
  reading: { flexDirection: 'row', alignItems: 'center' },
  integer: { lineHeight: 42, fontVariant: ['tabular-nums'] },
  integerSmall: { lineHeight: 34 },
  fractionBox: { paddingLeft: 1 },
  symbol: { fontSize: font.small, lineHeight: 15, color: colors.quiet },
  fraction: { fontSize: font.text, lineHeight: 18, fontVariant: ['tabular-nums'] },
  lines: { flex: 1, gap: 4 },
  // On a narrow phone the second value goes below the first.
  line: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', columnGap: 4 },
  lineText: { fontWeight: '500', fontVariant: ['tabular-nums'] },
  lineFooter: { fontSize: font.text, lineHeight: 20 },
  lineSmall: { fontSize: font.small, lineHeight: 18, fontWeight: '600' },
  picture: { flex: 1, alignItems: 'center' },
  state: { alignItems: 'center', gap: 3 },
  stateText: { lineHeight: 15, color: colors.quiet },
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
  // Beside its buttons the card below takes the tap.
  footer: {
    position: 'absolute',
    left: 6,
    right: 10,
    bottom: 6,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 2,
    pointerEvents: 'box-none',
  },
  footerEnd: { justifyContent: 'flex-end' },
  tool: { width: 32, flexShrink: 1, height: 30, ...center },
  operate: {
    marginLeft: 'auto',
    height: 28,
    borderRadius: 14,
    backgroundColor: colors.page,
    ...center,
  },
  operateText: { fontSize: font.small, fontWeight: '600', color: colors.quiet },
});
