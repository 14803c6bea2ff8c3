/**
 * The black display of a generator. It shows the analog input, pulse count and wave of each channel, the lamps K1 and
 * K2, and the run time. Two buttons switch the outputs O1 and O2.
 */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { joinTexts, t } from '../../../shell/i18n';
import { PowerPluggedIcon, PowerSocketIcon } from '../../../widgets/bluetooth/BleIcons';
import { WaveBar } from '../../../widgets/charts/live/WaveBar';
import { Text } from '../../../widgets/Text';
import { colors, font, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { formatRawNumber } from '../../kit/readings/decimals';
import type { Generator } from './Generator';
import { formatSecondsToHoursMinutes } from './times';

/**
 * The position is the channel index: the first colour belongs to CH1 and K1, the second to CH2 and
 * K2. The list also supplies the row keys, so a repeated colour would break them, and a third
 * channel would need a third colour to get a row.
 */
const channelColors = ['#28F7F7', '#FFF500'];

interface Props {
  screen: Generator;
  /** The index of the channel, lamp or output. */
  index: number;
}

/**
 * Reads only the number of channels. Everything that changes with a report is read in the small
 * observers below, which keeps a new counter value from redrawing the waves. In a generator with
 * one channel, the lamp K2 has no row of its own and joins K1 in the only row, in the second
 * colour.
 */
export function WaveDisplay({ screen }: { screen: Generator }) {
  const hasOneChannel = screen.channels.length === 1;
  return (
    <View style={styles.display}>
      {channelColors.slice(0, screen.channels.length).map((channelColor, index) => (
        <View key={channelColor} style={styles.row}>
          {hasOneChannel ? null : <Text style={[styles.name, { color: channelColor }]}>CH{index + 1}</Text>}
          <View style={styles.trace}>
            <Readings screen={screen} index={index} />
            <Wave screen={screen} index={index} />
          </View>
          <View style={styles.lamps}>
            <Lamp screen={screen} index={index} />
            {hasOneChannel ? <Lamp screen={screen} index={1} /> : null}
          </View>
        </View>
      ))}
      <View style={styles.footer}>
        <Output screen={screen} index={0} />
        <RunTime screen={screen} />
        <Output screen={screen} index={1} />
      </View>
    </View>
  );
}

/**
 * Redraws for the voltage and the pulse count of one channel. The index must belong to an existing
 * channel, as the rows above guarantee.
 */
const Readings = observer(({ screen, index }: Props) => {
  const { analogVoltage, pulseCount } = screen.channels[index]!;
  const style = [styles.reading, { color: channelColors[index] }];
  // An input of 0 is shown as `-.--v` and not as `0.00v`. Other values get two decimals, such as
  // `3.30v`.
  const volts = analogVoltage === 0 ? undefined : formatRawNumber(analogVoltage, 2);
  return (
    <View style={styles.readings} testID={`readings-${index + 1}`}>
      <Text style={style}>{volts ?? '-.--'}v</Text>
      <Text style={style}>{joinTexts(t('脉冲'), pulseCount)}</Text>
    </View>
  );
});

/**
 * Depends only on what `getWave` reads. The pulse count and the run time are not part of that, so
 * reports that change only those leave the wave alone. The fixed props follow the spread and
 * therefore take precedence.
 */
const Wave = observer(({ screen, index }: Props) => (
  <WaveBar
    {...screen.getWave(index)}
    periodCount={6}
    height={20}
    showLine={false}
    color={channelColors[index]}
    testID={`wave-${index + 1}`}
  />
));

/**
 * Shows a state and cannot be tapped, hence the role `img`. The accessible label adds the state to
 * the name, since otherwise only the colour would tell it.
 */
const Lamp = observer(({ screen, index }: Props) => {
  const isLit = screen.sheBeiData[index ? 'k2' : 'k1'] === 1;
  const name = `K${index + 1}`;
  return (
    <View
      accessible
      role="img"
      aria-label={`${name} ${t(isLit ? 'SC1000193' : 'SC1000194')}`}
      style={[styles.lamp, isLit && { backgroundColor: channelColors[index] }]}
    >
      <Text style={[styles.lampText, isLit && { color: colors.text }]}>{name}</Text>
    </View>
  );
});

/**
 * Shows the reported seconds as hours and minutes: 7200 becomes `02:00`. As a separate observer,
 * it can change without a redraw of the outputs beside it.
 */
const RunTime = observer(({ screen }: { screen: Generator }) => (
  <Text style={[styles.reading, { color: colors.card }]} testID="run-time">
    {t('时间')}: {formatSecondsToHoursMinutes(screen.sheBeiData.runTime)}
  </Text>
));

/**
 * Sends the command named like the button, `O1` or `O2`, and flips the matching status field `o1`
 * or `o2`. The icon and the text colour follow that field, not the tap. The second button is
 * mirrored so that the two are symmetrical around the run time.
 */
const Output = observer(({ screen, index }: Props) => {
  const output = index ? 'o2' : 'o1';
  const isOn = screen.sheBeiData[output] === 1;
  const name = `O${index + 1}`;
  return (
    <Touch
      role="switch"
      on={isOn}
      onPress={() => screen.toggleField(name, output)}
      hitSlop={4}
      style={[styles.output, index === 1 && styles.mirrored]}
      testID={name}
    >
      {isOn ? <PowerPluggedIcon size={20} color="#FF5733" /> : <PowerSocketIcon size={20} color="#FF8A6A" />}
      <Text style={[styles.name, { color: isOn ? colors.card : colors.onDark }]}>{name}</Text>
    </Touch>
  );
});

/**
 * Shared by the unlit lamps and the output buttons, so that both stand out equally from the black
 * display.
 */
const buttonColor = '#2c3138';

/**
 * The digits of the readings have equal widths, so a running counter does not make the text beside
 * it jump.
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
    backgroundColor: buttonColor,
  },
  lampText: { color: colors.onDark, fontSize: font.small, fontWeight: '700' },
  footer: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  output: {
    height: 36,
    paddingHorizontal: 10,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    borderRadius: 18,
    backgroundColor: buttonColor,
  },
  mirrored: { flexDirection: 'row-reverse' },
});
