/** One slave of the list: its name and state, its output, and below a fold seven further readings. */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Animated, StyleSheet, View } from 'react-native';

import { nativeDriver } from '../../../platform/display/animation';
import { t, type TextKey } from '../../../shell/i18n';
import { useColumn } from '../../../widgets/column';
import { Badge } from '../../../widgets/marks/Badge';
import type { PictureName } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors, font, gutter, radius, type Tone, tones } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { PowerIcons } from '../PowerIcons';
import { foldedReadings, type Slave } from './Roster';
import type { SlaveList } from './SlaveList';

/** Without a unit of its own the probe has the slave's degrees. */
const fieldsConfig: Record<
  (typeof foldedReadings)[number],
  { label: TextKey; unit?: string; picture: PictureName; tone: Tone }
> = {
  setV: { label: '设置电压', unit: 'V', picture: 'setVoltage', tone: 'cool' },
  setI: { label: '设置电流', unit: 'A', picture: 'flash', tone: 'cool' },
  inV: { label: '输入电压', unit: 'V', picture: 'input', tone: 'quiet' },
  tProbe: { label: '探头温度', picture: 'probe', tone: 'accent' },
  time: { label: '输出时间', unit: '', picture: 'timer', tone: 'quiet' },
  cap: { label: '输出容量', unit: 'Ah', picture: 'battery', tone: 'good' },
  energy: { label: '输出能量', unit: 'Wh', picture: 'heat', tone: 'accent' },
};

const modeTags: Partial<Record<string, (typeof tones)[Tone]>> = {
  CV: tones.cool,
  CC: tones.teal,
  CP: tones.good,
  MPPT: tones.violet,
};
const alarmTag = { color: colors.card, backgroundColor: colors.bad };

const heights = { head: 54, quick: 48, fold: 28, line: 44, gap: gutter };

export const cardHeight = ({ state }: Slave): number =>
  heights.head +
  heights.quick +
  heights.fold +
  heights.gap +
  (state.collapsed ? 0 : foldedReadings.length * heights.line);

interface Props {
  screen: SlaveList;
  slave: Slave;
}

export const SlaveCard = observer(({ screen, slave }: Props) => {
  const face = slave.face.get();
  const { state } = slave;
  const { name, online, outputOn } = face;
  const turn = useTurn(state.collapsed);
  const ink = (color: string) => (online ? color : colors.quiet);
  const accent = ink(colors.accentDeep);
  const output = { color: accent, unitColor: ink(colors.quiet) };
  return (
    <View style={styles.card} testID={`slave-${slave.id}`}>
      <View style={styles.head}>
        <View testID={face.isHomeDev ? 'home-slave' : undefined}>
          <Badge tone={face.isHomeDev ? 'cool' : 'accent'} picture="supply" size={30} />
        </View>
        <View style={styles.title}>
          <Touch onPress={() => screen.actions.openPanel(slave.id)} reach={6}>
            <Text style={styles.name}>{name}</Text>
          </Touch>
          <ModeTag text={face.tag} onPress={face.hasAlarm ? () => (screen.roster.state.clearing = slave) : undefined} />
        </View>
        <View style={styles.temperature}>
          <Caption icon="TempIcon" label="温度" color={accent} />
          <Text style={[styles.degrees, { color: accent }]} testID="tIn">
            {face.tIn}
            <Text style={[styles.unit, { color: output.unitColor }]}>{face.tempUnit}</Text>
          </Text>
        </View>
        <Touch
          label={`${t('详情')} ${name}`}
          onPress={() => screen.openSlave(slave.id)}
          reach={8}
          style={styles.details}
        >
          <Chevron turn={turn} range={['-90deg', '0deg']} />
        </Touch>
      </View>
      <View style={styles.quick}>
        <Output value={face.outV} unit="V" {...output}>
          <Caption icon="OutVIcon" label="电压" color={colors.quiet} />
        </Output>
        <Output value={face.outI} unit="A" {...output}>
          <Caption icon="OutIIcon" label="电流" color={colors.quiet} />
        </Output>
        <Output value={face.outP} unit="W" {...output}>
          <Caption icon="BoltIcon" label="功率" color={accent} />
        </Output>
        <Touch
          role="switch"
          on={online ? outputOn : undefined}
          label={`${t('输出')} ${name}`}
          onPress={() => screen.toggleDevice(slave)}
          style={[styles.power, outputOn && styles.powerOn]}
        >
          <PowerIcons.PowerIcon size={24} color={outputOn ? colors.card : online ? colors.faint : colors.rim} />
        </Touch>
      </View>
      <Touch
        label={`${t('更多参数')} ${name}`}
        open={!state.collapsed}
        onPress={() => slave.toggleCollapse()}
        reach={4}
        style={styles.fold}
      >
        <Chevron turn={turn} range={['0deg', '180deg']} />
      </Touch>
      {state.collapsed ? null : <Folded slave={slave} degrees={face.tempUnit} />}
    </View>
  );
});

/** From 0, folded, to 1. */
function useTurn(collapsed: boolean): Animated.Value {
  const [turn] = useState(() => new Animated.Value(Number(!collapsed)));
  const shown = useRef(collapsed);
  useEffect(() => {
    if (shown.current === collapsed) return;
    shown.current = collapsed;
    Animated.timing(turn, { toValue: Number(!collapsed), duration: 250, useNativeDriver: nativeDriver }).start();
  }, [collapsed, turn]);
  return turn;
}

function Chevron({ turn, range }: { turn: Animated.Value; range: string[] }) {
  const [style] = useState(() => ({
    transform: [{ rotate: turn.interpolate({ inputRange: [0, 1], outputRange: range }) }],
  }));
  return (
    <Animated.View style={style}>
      <PowerIcons.ChevronUpDown size={20} />
    </Animated.View>
  );
}

function ModeTag({ text, onPress }: { text: string; onPress?: () => void }) {
  if (!text) return null;
  const tag = <Text style={[styles.tag, modeTags[text] ?? alarmTag]}>{text}</Text>;
  return onPress ? (
    <Touch onPress={onPress} reach={6}>
      {tag}
    </Touch>
  ) : (
    tag
  );
}

function Caption({ icon, label, color }: { icon: keyof typeof PowerIcons; label: TextKey; color: string }) {
  const Icon = PowerIcons[icon];
  return (
    <View style={styles.caption}>
      <Icon size={12} color={color} />
      <Text style={[styles.captionText, { color }]}>{t(label)}</Text>
    </View>
  );
}

const Output = (output: { value: string; unit: string; color: string; unitColor: string; children: ReactNode }) => (
  <View style={styles.output}>
    {output.children}
    <Text
      numberOfLines={1}
      style={[styles.value, useColumn().narrow && styles.narrowValue, { color: output.color }]}
      testID={output.unit}
    >
      {output.value}
      <Text style={[styles.unit, { color: output.unitColor }]}>{output.unit}</Text>
    </Text>
  </View>
);

const Folded = observer(({ slave, degrees }: { slave: Slave; degrees: string }) => {
  const values = slave.folded.get();
  return foldedReadings.map((reading, n) => {
    const { label, unit = degrees, picture, tone } = fieldsConfig[reading];
    return (
      <View key={reading} style={styles.line} testID={reading}>
        <Badge tone={tone} picture={picture} />
        <Text style={styles.lineLabel}>{t(label)}</Text>
        <Text style={styles.lineValue}>{values[n]}</Text>
        <Text style={[styles.unit, styles.lineUnit]}>{unit}</Text>
      </View>
    );
  });
});

const digits = { fontWeight: '600', fontVariant: ['tabular-nums'] as ['tabular-nums'] } as const;

const styles = StyleSheet.create({
  card: { marginBottom: heights.gap, paddingHorizontal: 12, borderRadius: radius.card, backgroundColor: colors.card },
  head: { height: heights.head, flexDirection: 'row', alignItems: 'center', gap: 6 },
  title: { flex: 1, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 6, rowGap: 2 },
  name: { fontSize: font.text, fontWeight: '600' },
  tag: {
    overflow: 'hidden',
    paddingHorizontal: 5,
    paddingVertical: 3,
    borderRadius: 6,
    fontSize: font.tiny,
    fontWeight: '700',
  },
  temperature: { alignItems: 'flex-end' },
  degrees: { ...digits, fontSize: font.small },
  details: {
    width: 28,
    height: 28,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 14,
    backgroundColor: colors.page,
  },
  quick: { height: heights.quick, flexDirection: 'row', alignItems: 'center' },
  output: { flex: 1, gap: 2 },
  caption: { flexDirection: 'row', alignItems: 'center', gap: 2 },
  captionText: { fontSize: font.tiny },
  value: { ...digits, fontSize: font.title },
  narrowValue: { fontSize: font.text },
  unit: { color: colors.quiet, fontSize: font.small, fontWeight: '400' },
  power: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 22,
    backgroundColor: colors.page,
  },
  powerOn: { backgroundColor: colors.accent },
  fold: { height: heights.fold, alignItems: 'center', justifyContent: 'center' },
  line: {
    height: heights.line,
    flexDirection: 'row',
    alignItems: 'center',
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.line,
  },
  lineLabel: { flex: 1, marginLeft: 10, fontSize: font.small, color: colors.quiet },
  lineValue: digits,
  lineUnit: { width: 26, paddingLeft: 4 },
});
