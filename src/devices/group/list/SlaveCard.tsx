/** The card of a slave: its name, status and output, and seven more readings when the card is expanded. */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Animated, StyleSheet, View } from 'react-native';

import { supportsNativeDriver } from '../../../platform/display/supportsNativeDriver';
import { t, type TextKey } from '../../../shell/i18n';
import { usePageSize } from '../../../widgets/usePageSize';
import { Badge } from '../../../widgets/indicators/Badge';
import type { IconName } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font, gutter, radius, type Tone, tones } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { PowerIcons } from '../PowerIcons';
import { detailReadings, type Slave } from './SlaveCollection';
import type { SlaveList } from './SlaveList';

/** The probe temperature has no fixed `unit`: it is in °C or °F, depending on the slave. */
const fieldsConfig: Record<
  (typeof detailReadings)[number],
  { label: TextKey; unit?: string; icon: IconName; tone: Tone }
> = {
  setV: { label: '设置电压', unit: 'V', icon: 'setVoltage', tone: 'cool' },
  setI: { label: '设置电流', unit: 'A', icon: 'flash', tone: 'cool' },
  inV: { label: '输入电压', unit: 'V', icon: 'input', tone: 'quiet' },
  tProbe: { label: '探头温度', icon: 'probe', tone: 'accent' },
  time: { label: '输出时间', unit: '', icon: 'timer', tone: 'quiet' },
  cap: { label: '输出容量', unit: 'Ah', icon: 'battery', tone: 'good' },
  energy: { label: '输出能量', unit: 'Wh', icon: 'heat', tone: 'accent' },
};

const modeTagStyles: Partial<Record<string, (typeof tones)[Tone]>> = {
  CV: tones.cool,
  CC: tones.teal,
  CP: tones.good,
  MPPT: tones.violet,
};
const alarmTagStyle = { color: colors.card, backgroundColor: colors.bad };

const heights = { head: 54, outputs: 48, fold: 28, line: 44, gap: gutter };

export const getCardHeight = ({ state }: Slave): number =>
  heights.head +
  heights.outputs +
  heights.fold +
  heights.gap +
  (state.collapsed ? 0 : detailReadings.length * heights.line);

interface Props {
  screen: SlaveList;
  slave: Slave;
}

export const SlaveCard = observer(({ screen, slave }: Props) => {
  const summary = slave.summary.get();
  const { state } = slave;
  const { name, online, outputOn } = summary;
  const expansion = useExpandAnimation(state.collapsed);
  const colorIfOnline = (color: string) => (online ? color : colors.quiet);
  const accent = colorIfOnline(colors.accentDeep);
  const outputColors = { color: accent, unitColor: colorIfOnline(colors.quiet) };
  const offColor = online ? colors.faint : colors.border;
  return (
    <View style={styles.card} testID={`slave-${slave.id}`}>
      <View style={styles.head}>
        <View testID={summary.isHomeDev ? 'home-slave' : undefined}>
          <Badge tone={summary.isHomeDev ? 'cool' : 'accent'} icon="supply" size={30} />
        </View>
        <View style={styles.title}>
          <Touch onPress={() => screen.actionPanel.openPanel(slave.id)} hitSlop={6}>
            <Text style={styles.name}>{name}</Text>
          </Touch>
          <StatusTag
            text={summary.tag}
            onPress={summary.hasAlarm ? () => (screen.slaves.state.slaveToClear = slave) : undefined}
          />
        </View>
        <View style={styles.temperature}>
          <Caption icon="TempIcon" label="温度" color={accent} />
          <Text style={[styles.degrees, { color: accent }]} testID="tIn">
            {summary.tIn}
            <Text style={[styles.unit, { color: outputColors.unitColor }]}>{summary.tempUnit}</Text>
          </Text>
        </View>
        <Touch
          label={`${t('详情')} ${name}`}
          onPress={() => screen.openSlave(slave.id)}
          hitSlop={8}
          style={styles.details}
        >
          <Chevron expansion={expansion} range={['-90deg', '0deg']} />
        </Touch>
      </View>
      <View style={styles.outputs}>
        <OutputValue value={summary.outV} unit="V" {...outputColors}>
          <Caption icon="OutVIcon" label="电压" color={colors.quiet} />
        </OutputValue>
        <OutputValue value={summary.outI} unit="A" {...outputColors}>
          <Caption icon="OutIIcon" label="电流" color={colors.quiet} />
        </OutputValue>
        <OutputValue value={summary.outP} unit="W" {...outputColors}>
          <Caption icon="BoltIcon" label="功率" color={accent} />
        </OutputValue>
        <Touch
          role="switch"
          on={online ? outputOn : undefined}
          label={`${t('输出')} ${name}`}
          onPress={() => screen.toggleDevice(slave)}
          style={[styles.power, outputOn && styles.powerOn]}
        >
          <PowerIcons.PowerIcon size={24} color={outputOn ? colors.card : offColor} />
        </Touch>
      </View>
      <Touch
        label={`${t('更多参数')} ${name}`}
        expanded={!state.collapsed}
        onPress={() => slave.toggleCollapse()}
        hitSlop={4}
        style={styles.fold}
      >
        <Chevron expansion={expansion} range={['0deg', '180deg']} />
      </Touch>
      {state.collapsed ? null : <Details slave={slave} tempUnit={summary.tempUnit} />}
    </View>
  );
});

/** Returns an animated value that is 0 for a collapsed card and 1 for an expanded one. */
function useExpandAnimation(collapsed: boolean): Animated.Value {
  const [expansion] = useState(() => new Animated.Value(Number(!collapsed)));
  const lastCollapsed = useRef(collapsed);
  useEffect(() => {
    if (lastCollapsed.current === collapsed) return;
    lastCollapsed.current = collapsed;
    Animated.timing(expansion, {
      toValue: Number(!collapsed),
      duration: 250,
      useNativeDriver: supportsNativeDriver,
    }).start();
  }, [collapsed, expansion]);
  return expansion;
}

function Chevron({ expansion, range }: { expansion: Animated.Value; range: string[] }) {
  const [style] = useState(() => ({
    transform: [{ rotate: expansion.interpolate({ inputRange: [0, 1], outputRange: range }) }],
  }));
  return (
    <Animated.View style={style}>
      <PowerIcons.ChevronUpDown size={20} />
    </Animated.View>
  );
}

function StatusTag({ text, onPress }: { text: string; onPress?: () => void }) {
  if (!text) return null;
  const tag = <Text style={[styles.tag, modeTagStyles[text] ?? alarmTagStyle]}>{text}</Text>;
  return onPress ? (
    <Touch onPress={onPress} hitSlop={6}>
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

interface OutputValueProps {
  value: string;
  unit: string;
  color: string;
  unitColor: string;
  /** The label above the value. */
  children: ReactNode;
}

function OutputValue({ value, unit, color, unitColor, children }: OutputValueProps) {
  const { isNarrow } = usePageSize();
  return (
    <View style={styles.output}>
      {children}
      <Text numberOfLines={1} style={[styles.value, isNarrow && styles.narrowValue, { color }]} testID={unit}>
        {value}
        <Text style={[styles.unit, { color: unitColor }]}>{unit}</Text>
      </Text>
    </View>
  );
}

const Details = observer(({ slave, tempUnit }: { slave: Slave; tempUnit: string }) => {
  const values = slave.details.get();
  return detailReadings.map((reading, n) => {
    const { label, unit = tempUnit, icon, tone } = fieldsConfig[reading];
    return (
      <View key={reading} style={styles.line} testID={reading}>
        <Badge tone={tone} icon={icon} />
        <Text style={styles.lineLabel}>{t(label)}</Text>
        <Text style={styles.lineValue}>{values[n]}</Text>
        <Text style={[styles.unit, styles.lineUnit]}>{unit}</Text>
      </View>
    );
  });
});

const numberStyle = { fontWeight: '600', fontVariant: ['tabular-nums'] as ['tabular-nums'] } as const;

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
  degrees: { ...numberStyle, fontSize: font.small },
  details: {
    width: 28,
    height: 28,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 14,
    backgroundColor: colors.page,
  },
  outputs: { height: heights.outputs, flexDirection: 'row', alignItems: 'center' },
  output: { flex: 1, gap: 2 },
  caption: { flexDirection: 'row', alignItems: 'center', gap: 2 },
  captionText: { fontSize: font.tiny },
  value: { ...numberStyle, fontSize: font.title },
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
  lineValue: numberStyle,
  lineUnit: { width: 26, paddingLeft: 4 },
});
