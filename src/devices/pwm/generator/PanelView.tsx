/** A panel of a work mode: a heading, values with their sliders and switches, and in some modes a run button. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Switch } from '../../../widgets/entry/Switch';
import { ValueBox } from '../../../widgets/entry/NumberField';
import { Card, CardHeader } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { DragSlider } from '../../../widgets/slider/DragSlider';
import { useSliderLabel } from '../../../widgets/slider/useSliderLabel';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import type { Generator } from './Generator';
import type { Panel } from './modes';
import { valueSwitchFactories, type ValueName, type ValueSource } from './valueRows';

interface Props {
  screen: Generator;
  panel: Panel;
  /** Whether another panel is next to this one. */
  narrow?: boolean;
}

/**
 * Only lays the panel out. `ValueControl` and `RunButton` are observers and read the reported
 * values themselves, so a new value redraws the control that shows it and not the whole panel. The
 * settings icon appears only for a panel with a `limitsTitle`.
 */
export const PanelView = ({ screen, panel, narrow }: Props) => (
  <View style={styles.panel}>
    <Card style={[styles.card, narrow && styles.narrowCard]}>
      <CardHeader title={panel.heading()}>
        {panel.limitsTitle ? (
          <Touch
            label={panel.limitsTitle()}
            onPress={() => screen.openLimits(panel)}
            hitSlop={12}
            testID={`limits-${panel.channel + 1}`}
          >
            <Icon name="settings" size={22} color={colors.quiet} />
          </Touch>
        ) : null}
      </CardHeader>
      {panel.values.map(name => (
        <ValueControl key={name} screen={screen} panel={panel} narrow={narrow} name={name} />
      ))}
      {panel.hasRunButton ? <RunButton screen={screen} panel={panel} /> : null}
    </Card>
  </View>
);

/**
 * Shows one value of the panel. `getValueRow` supplies its texts and, for some values, a slider. A
 * tap on the box opens the keypad through `editValue`, and the slider sends through
 * `sendSliderValue`. The box and the slider share `method` as the stem of their test IDs, for
 * example `CH1-FREQ` and `CH1-FREQ-slider`.
 */
const ValueControl = observer(({ screen, panel, narrow, name }: Props & { name: ValueName }) => {
  const { title, caption, text, unit, method, slider } = screen.getValueRow(panel, name);
  // Only some value names have a switch factory. The others give `undefined` here, and no switch
  // row is drawn.
  const toggle = valueSwitchFactories[name]?.(screen.getValueSource(panel));
  // A hook must run on every render, so it is called even for a value without a slider. `String`
  // then only fills the required option. While the hook has a text, the box shows it in place of
  // the reported one, so the number follows the finger before the generator has answered.
  const sliderLabel = useSliderLabel({
    formatValue: slider?.formatValue ?? String,
    // Sends once, when the slide ends. The positions in between change only the text in the box.
    onSlidingComplete: newValue => screen.sendSliderValue(panel, name, newValue),
    hideOnRelease: slider?.hideOnRelease,
  });
  return (
    <View>
      {toggle ? (
        <View style={styles.toggle}>
          <Text style={[styles.caption, narrow && styles.narrowCaption]}>{toggle.label}</Text>
          <Switch
            on={toggle.fields[toggle.field] === 1}
            label={panel.titlesIncludeChannel ? `${panel.heading()} ${toggle.label}` : toggle.label}
            onPress={() => screen.toggleField(toggle.method, toggle.field, toggle.fields)}
            testID={toggle.method}
          />
        </View>
      ) : null}
      <View style={styles.line}>
        {caption ? <Text style={[styles.caption, narrow && styles.narrowCaption]}>{caption}</Text> : null}
        <ValueBox
          label={title}
          value={sliderLabel.text ?? text}
          unit={unit}
          onPress={() => screen.editValue(panel, name)}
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
          {...sliderLabel.handlers}
          testID={`${method}-slider`}
        />
      ) : null}
    </View>
  );
});

/**
 * The channel's own switch comes first: a disabled channel reads 关闭 even while the generator runs.
 * An enabled channel reads 运行中 if `runState` is 1, and otherwise 准备中, because it gives no output
 * until START.
 */
function getRunButtonText({ channel, status }: ValueSource): string {
  if (channel.enable !== 1) return t('关闭');
  return t(status.runState === 1 ? '运行中' : '准备中');
}

/**
 * Switches one channel on or off. The channel name builds the command, so `CH1` sends `CH1-EN`.
 * The `channel` object is passed along because the `enable` field to toggle belongs to it and not
 * to the general status.
 */
const RunButton = observer(({ screen, panel }: Props) => {
  const source = screen.getValueSource(panel);
  const { name, channel } = source;
  const isOn = channel.enable === 1;
  const text = getRunButtonText(source);
  // The dot and the text share this colour. It must stand out from the accent background when on
  // and from the grey one when off.
  const color = isOn ? colors.card : colors.quiet;
  return (
    <Touch
      role="switch"
      label={`${name} ${text}`}
      on={isOn}
      onPress={() => screen.toggleField(`${name}-EN`, 'enable', channel)}
      style={[styles.run, isOn && { backgroundColor: colors.accentBackground }]}
      testID={`${name}-EN`}
    >
      <View style={[styles.dot, { backgroundColor: color }]} />
      <Text style={[styles.runText, { color }]}>{text}</Text>
    </Touch>
  );
});

/**
 * `flex: 1` with `minWidth: 0` lets two panels in a line take equal halves even if the content of
 * one is wider. A narrow caption keeps its natural width, and `fill` stretches the box over the
 * line when there is no caption.
 */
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
