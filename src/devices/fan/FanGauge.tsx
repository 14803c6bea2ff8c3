/** Shows the speed of one fan as a number inside a ring. */
import { StyleSheet, View } from 'react-native';
import Svg, { Circle } from 'react-native-svg';

import { keepChinese } from '../../shell/i18n';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { maxRpm } from './Fan';

/** `color` is for the ring and the dot, `dc` for the digits. */
const fanColors = [
  { color: '#F6FF00', dc: '#d4b300' },
  { color: '#00E676', dc: '#00a858' },
  { color: '#FF9100', dc: '#d47300' },
  { color: '#7C4DFF', dc: '#5e2fd6' },
];
/**
 * Both circles spread these values, so the coloured arc lies exactly on the track. The stroke
 * reaches 26 + 2.5 = 28.5 from the centre, which keeps the ring inside the 62 x 62 drawing.
 */
const ringProps = { cx: 31, cy: 31, r: 26, fill: 'none', strokeWidth: 5 };
const circumference = 2 * Math.PI * ringProps.r;

export function FanGauge({ index, rpm }: { index: number; rpm: number }) {
  // `index` counts from 0 and needs an entry in `fanColors`: an index of 4 would make this
  // destructuring throw. The test ID and the name below show it plus one.
  const { color, dc: digitColor } = fanColors[index]!;
  // The cap stops the arc at one full turn if the speed exceeds `maxRpm`. At half of `maxRpm`, the
  // arc is 0.5 * 163.4 = 81.7 long. In the dash array, a gap as long as the whole circle follows
  // it, so no second dash appears.
  const arcLength = Math.min(rpm / maxRpm, 1) * circumference;
  // The arc is left out at 0 rpm, because its round line cap would draw a dot even for a dash
  // without length.
  return (
    <View style={styles.all} testID={`fan-${index + 1}`}>
      <View style={styles.gauge}>
        <Svg width={62} height={62} style={StyleSheet.absoluteFill}>
          <Circle {...ringProps} stroke={colors.line} />
          {rpm > 0 ? (
            <Circle {...ringProps} stroke={color} strokeLinecap="round" strokeDasharray={[arcLength, circumference]} />
          ) : null}
        </Svg>
        <Text style={[styles.rpm, { color: digitColor }]}>{rpm}</Text>
        <Text style={styles.unit}>RPM</Text>
      </View>
      <View style={styles.name}>
        <View style={[styles.dot, { backgroundColor: color }]} />
        <Text style={styles.text}>{keepChinese(`风扇${index + 1}`)}</Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  all: { flex: 1, alignItems: 'center', gap: 6 },
  gauge: { width: 62, height: 62, alignItems: 'center', justifyContent: 'center' },
  rpm: { fontSize: font.small, fontWeight: '700', fontVariant: ['tabular-nums'] },
  unit: { fontSize: font.tiny, color: colors.quiet },
  name: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  dot: { width: 8, height: 8, borderRadius: 4 },
  text: { fontSize: font.small, color: colors.quiet },
});
