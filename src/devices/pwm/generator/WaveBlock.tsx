/** A generator's display: each channel's input, counter and wave, the lamps, the run time and the two outputs. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { joined, t } from '../../../shell/i18n';
import { PowerPluggedIcon, PowerSocketIcon } from '../../../widgets/bluetooth/BleIcons';
import { WaveBar } from '../../../widgets/charts/live/WaveBar';
import { Text } from '../../../widgets/Text';
import { colors, font, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { scaled } from '../../kit/readings/decimals';
import type { Generator } from './Generator';
import { formatSecondsToHoursMinutes } from './times';

/**
 * Indexed by channel, and by lamp for K1 and K2. The colours are also the React keys of the rows,
 * so they must differ. Two entries mean two rows at most.
 */
const hues = ['#28F7F7', '#FFF500'];

/**
 * Shared by the parts that exist once per channel, lamp or output.
 */
interface Props {
  screen: Generator;
  /** Counted from 0. */
  n: number;
}

/**
 * Draws a row for each channel and a foot with the outputs and the run time. With two channels,
 * each row holds the lamp of its own number. A single channel has no second row, so its row takes
 * K2 as well, and the label CH1 is left out. The parts are separate observers, so each redraws
 * only for the fields that it reads.
 */
export function WaveBlock({ screen }: { screen: Generator }) {
  const alone = screen.channels.length === 1;
  return (
    <View style={styles.display}>
      {hues.slice(0, screen.channels.length).map((hue, n) => (
        <View key={hue} style={styles.row}>
          {alone ? null : <Text style={[styles.name, { color: hue }]}>CH{n + 1}</Text>}
          <View style={styles.trace}>
            <Readings screen={screen} n={n} />
            <Wave screen={screen} n={n} />
          </View>
          <View style={styles.lamps}>
            <Lamp screen={screen} n={n} />
            {alone ? <Lamp screen={screen} n={1} /> : null}
          </View>
        </View>
      ))}
      <View style={styles.foot}>
        <Output screen={screen} n={0} />
        <RunTime screen={screen} />
        <Output screen={screen} n={1} />
      </View>
    </View>
  );
}

/**
 * `n` must be the index of an existing channel, which holds because the rows are cut to the number
 * of channels. A voltage of 0 is falsy and gives the placeholder, so the display reads `-.--v` and
 * not a zero.
 */
const Readings = observer(({ screen, n }: Props) => {
  const { analogVoltage, pulseCount } = screen.channels[n]!;
  const style = [styles.reading, { color: hues[n] }];
  return (
    <View style={styles.readings} testID={`readings-${n + 1}`}>
      <Text style={style}>{(analogVoltage && scaled(analogVoltage, 2, 2)) || '-.--'}v</Text>
      <Text style={style}>{joined(t('脉冲'), pulseCount)}</Text>
    </View>
  );
});

/**
 * Stands apart from `Readings` so that a new pulse count does not redraw the wave. The duty and
 * phase come from `waveOf`. The props after the spread win over any of the same name in it.
 */
const Wave = observer(({ screen, n }: Props) => (
  <WaveBar
    {...screen.waveOf(n)}
    periodCount={6}
    height={20}
    showLine={false}
    color={hues[n]}
    testID={`wave-${n + 1}`}
  />
));

/**
 * Index 0 reads `k1` and index 1 reads `k2`. Colour alone shows the state, so the label puts it
 * into words for screen readers.
 */
const Lamp = observer(({ screen, n }: Props) => {
  const lit = screen.sheBeiData[n ? 'k2' : 'k1'] === 1;
  const name = `K${n + 1}`;
  return (
    <View
      accessible
      role="img"
      aria-label={`${name} ${t(lit ? 'SC1000193' : 'SC1000194')}`}
      style={[styles.lamp, lit && { backgroundColor: hues[n] }]}
    >
      <Text style={[styles.lampText, lit && { color: colors.text }]}>{name}</Text>
    </View>
  );
});

/**
 * An observer of its own, because the run time changes often and nothing else in the foot depends
 * on it.
 */
const RunTime = observer(({ screen }: { screen: Generator }) => (
  <Text style={[styles.reading, { color: colors.card }]} testID="run-time">
    {t('时间')}: {formatSecondsToHoursMinutes(screen.sheBeiData.runTime)}
  </Text>
));

/**
 * The name is used three times: as the text, as the test ID and as the command given to `flip`,
 * next to the status field that it changes. For index 1 these are `O2` and `o2`.
 */
const Output = observer(({ screen, n }: Props) => {
  const output = n ? 'o2' : 'o1';
  const on = screen.sheBeiData[output] === 1;
  const name = `O${n + 1}`;
  return (
    <Touch
      role="switch"
      on={on}
      onPress={() => screen.flip(name, output)}
      reach={4}
      style={[styles.output, n === 1 && styles.mirrored]}
      testID={name}
    >
      {on ? <PowerPluggedIcon size={20} color="#FF5733" /> : <PowerSocketIcon size={20} color="#FF8A6A" />}
      <Text style={[styles.name, { color: on ? colors.card : colors.onDark }]}>{name}</Text>
    </Touch>
  );
});

/**
 * The background of the output buttons and of a lamp that is not lit, a little lighter than the
 * display.
 */
const raised = '#2c3138';

/**
 * `tabular-nums` gives all digits the same width, so the readings do not shift while they count.
 * `mirrored` reverses O2, which puts its icon at the outer right edge, opposite the icon of O1 on
 * the left.
 */
const styles = StyleSheet.create({
  display: { padding: 14, gap: 16, borderRadius: radius.card, backgroundColor: '#111418' },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  name: { fontSize: font.small, fontWeight: '700' },
  trace: { flex: 1, gap: 8 },
  readings: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 8 },
  reading: { fontSize: font.small, fontVariant: ['tabular-nums'] },
  lamps: { gap: 6 },
  lamp: {
    width: 28,
    height: 28,
    borderRadius: 14,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: raised,
  },
  lampText: { color: colors.onDark, fontSize: font.small, fontWeight: '700' },
  foot: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  output: {
    height: 36,
    paddingHorizontal: 10,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    borderRadius: 18,
    backgroundColor: raised,
  },
  mirrored: { flexDirection: 'row-reverse' },
});
