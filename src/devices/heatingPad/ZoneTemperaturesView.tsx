/** Draws a bed from above, with the heating wire and the temperature of each zone. */
import { StyleSheet, View } from 'react-native';
import Svg, { Path, Rect, Text } from 'react-native-svg';

import { createScreen } from '../../navigation/createScreen';
import { colors, svgFontFamily, font, gutter } from '../../widgets/theme';
import { ZoneTemperatures } from './ZoneTemperatures';

const [left, right, top, strokeDistance] = [90, 210, 176, 40];

/** A half circle on the right, and the line from there to the left. */
const rightTurn = `a20 20 0 0 1 0 ${strokeDistance}H${left}`;
/** A half circle on the left, and the line from there to the right. */
const leftTurn = `a20 20 0 0 0 0 ${strokeDistance}H${right}`;
/** An SVG path: ten horizontal lines, joined by nine half circles. */
const heatingLine = `M${left} ${top}H${right}${(rightTurn + leftTurn).repeat(4)}${rightTurn}`;

/** The baseline of a zone's text, which is between the zone's line and the previous one. */
const getTextPosition = (zone: number) => top + (zone - 0.5) * strokeDistance + 6;

function ZoneTemperaturesView({ screen }: { screen: ZoneTemperatures }) {
  const readings = screen.state.zones.map(zone => `${zone ?? '--'}℃`);
  return (
    <View accessible role="img" aria-label={readings.join(', ')} style={styles.page} testID="zones">
      <Svg width="100%" height="100%" viewBox="0 0 300 590">
        <Rect x={10} y={10} width={280} height={570} rx={24} fill={colors.page} stroke={colors.line} strokeWidth={2} />
        <Rect x={2} y={2} width={296} height={24} rx={12} fill={colors.faint} />
        <Rect x={78} y={42} width={144} height={60} rx={22} fill={colors.card} stroke={colors.line} strokeWidth={2} />
        <Rect x={28} y={122} width={244} height={440} rx={18} fill={colors.accentSoft} />
        <Path d={heatingLine} fill="none" stroke={colors.bad} strokeWidth={4} strokeLinecap="round" />
        {readings.map((reading, zone) => (
          <Text
            // oxlint-disable-next-line react/no-array-index-key -- the zones have a fixed order
            key={zone}
            x={150}
            y={getTextPosition(zone)}
            textAnchor="middle"
            fontFamily={svgFontFamily}
            fontSize={font.title}
            fontWeight="600"
            fill={colors.text}
          >
            {reading}
          </Text>
        ))}
      </Svg>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, padding: gutter, paddingBottom: 32, backgroundColor: colors.card },
});

export default createScreen(ZoneTemperatures, ZoneTemperaturesView);
