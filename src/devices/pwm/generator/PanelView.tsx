/** One panel of a work mode: its heading, its values with their sliders and switches, and its run button. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Switch } from '../../../widgets/entry/Switch';
import { ValueBox } from '../../../widgets/entry/NumberField';
import { Card, CardHead } from '../../../widgets/Page';
import { Picture } from '../../../widgets/Picture';
import { DragSlider } from '../../../widgets/slider/DragSlider';
import { useDraggedText } from '../../../widgets/slider/useDraggedText';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import type { Generator } from './Generator';
import type { Panel } from './modes';
import { switches, type ValueName } from './values';

interface Props {
  screen: Generator;
  panel: Panel;
  /** It shares its line with another. */
  narrow?: boolean;
}

export const PanelView = ({ screen, panel, narrow }: Props) => (
  <View style={styles.panel}>
    <Card style={[styles.card, narrow && styles.narrowCard]}>
      <CardHead title={panel.heading()}>
        {panel.limitsTitle ? (
          <Touch
            label={panel.limitsTitle()}
            onPress={() => screen.openLimits(panel)}
            reach={12}
            testID={`limits-${panel.channel + 1}`}
          >
            <Picture name="settings" size={22} color={colors.quiet} />
          </Touch>
        ) : null}
      </CardHead>
      {panel.values.map(name => (
        <ValueControl key={name} {...{ screen, panel, narrow, name }} />
      ))}
      {panel.runs ? <RunButton screen={screen} panel={panel} /> : null}
    </Card>
  </View>
);

const ValueControl = observer(({ screen, panel, narrow, name }: Props & { name: ValueName }) => {
  const { title, caption, text, unit, method, slider } = screen.rowOf(panel, name);
  const toggle = switches[name]?.(screen.sourceOf(panel));
  const dragged = useDraggedText({
    textOf: slider?.textOf ?? String,
    onSlidingComplete: to => screen.slid(panel, name, to),
    dropsAtOnce: slider?.dropsAtOnce,
  });
  return (
    <View>
      {toggle ? (
        <View style={styles.toggle}>
          <Text style={[styles.caption, narrow && styles.narrowCaption]}>{toggle.label}</Text>
          <Switch
            on={toggle.shown[toggle.name] === 1}
            label={panel.named ? `${panel.heading()} ${toggle.label}` : toggle.label}
            onPress={() => screen.flip(toggle.method, toggle.name, toggle.shown)}
            testID={toggle.method}
          />
        </View>
      ) : null}
      <View style={styles.line}>
        {caption ? <Text style={[styles.caption, narrow && styles.narrowCaption]}>{caption}</Text> : null}
        <ValueBox
          label={title}
          value={dragged.text ?? text}
          unit={unit}
          onPress={() => screen.edit(panel, name)}
          style={[narrow ? styles.narrowBox : styles.box, !caption && styles.fill]}
          testID={method}
        />
      </View>
      {slider ? (
        <DragSlider
          label={title}
          value={slider.value}
          minimumValue={slider.minimumValue}
          maximumValue={slider.maximumValue}
          step={slider.step}
          {...dragged.handlers}
          testID={`${method}-slider`}
        />
      ) : null}
    </View>
  );
});

const RunButton = observer(({ screen, panel }: Props) => {
  const { name, channel, status } = screen.sourceOf(panel);
  const on = channel.enable === 1;
  const text = t(!on ? '关闭' : status.runState === 1 ? '运行中' : '准备中');
  const color = on ? colors.card : colors.quiet;
  return (
    <Touch
      role="switch"
      label={`${name} ${text}`}
      on={on}
      onPress={() => screen.flip(`${name}-EN`, 'enable', channel)}
      style={[styles.run, on && { backgroundColor: colors.accentGround }]}
      testID={`${name}-EN`}
    >
      <View style={[styles.dot, { backgroundColor: color }]} />
      <Text style={[styles.runText, { color }]}>{text}</Text>
    </Touch>
  );
});

const styles = StyleSheet.create({
  panel: { flex: 1, minWidth: 0 },
  card: { paddingBottom: 14, gap: 4 },
  narrowCard: { paddingHorizontal: 10 },
  toggle: { minHeight: 44, paddingVertical: 6, flexDirection: 'row', alignItems: 'center', gap: 8 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  caption: { flex: 1, fontSize: font.text },
  narrowCaption: { flexBasis: 'auto', flexShrink: 0, fontSize: font.small, color: colors.quiet },
  box: { minWidth: 112 },
  narrowBox: { minWidth: 76, paddingHorizontal: 6, gap: 2 },
  fill: { flex: 1 },
  run: {
    height: 42,
    marginTop: 10,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    borderRadius: 21,
    backgroundColor: colors.line,
  },
  dot: { width: 8, height: 8, borderRadius: 4 },
  runText: { fontWeight: '600' },
});
