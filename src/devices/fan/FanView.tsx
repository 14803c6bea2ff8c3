/** The view of the fan controller. Each card is an observer, because its values change at different intervals. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { keepChinese, t } from '../../shell/i18n';
import { usePageSize } from '../../widgets/usePageSize';
import { Card, CardHeader, Page, Row } from '../../widgets/Page';
import { Icon } from '../../widgets/Icon';
import { SegmentedControl } from '../../widgets/entry/SegmentedControl';
import { DragSlider } from '../../widgets/slider/DragSlider';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { StoredNumberField } from '../kit/entry/StoredNumberField';
import { RelayButton } from '../kit/page/RelayButton';
import { CheckboxRow } from '../kit/page/CheckboxRow';
import { roundDecimal } from '../kit/readings/decimals';
import { CurveDrawing } from './CurveDrawing';
import { minTemp, Fan, formatRunTime, maxTemp, pts } from './Fan';
import { FanGauge } from './FanGauge';
import { TempArcIndicator } from './TempArcIndicator';
import { TempChart } from './TempChart';

/**
 * The two switches write straight to the observable state. The observer reads the same fields
 * while it renders, so a press redraws the card without any local state.
 */
const TempCard = observer(({ fan: { state } }: { fan: Fan }) => {
  // The arc is square and as wide as its parent, so the wrapper around it decides its size: half
  // of the page width. With a page width of 400, the arc is 200 x 200.
  const { width } = usePageSize();
  return (
    <Card style={styles.indicator}>
      <Touch
        role="switch"
        on={state.buzzerOn}
        label={t('DIANLIANG蜂鸣器')}
        hitSlop={8}
        onPress={() => (state.buzzerOn = !state.buzzerOn)}
      >
        <Icon name={state.buzzerOn ? 'bellRing' : 'bellOff'} size={28} color={colors.quiet} />
      </Touch>
      <View style={{ width: width / 2 }}>
        <TempArcIndicator
          lowTemp={minTemp}
          highTemp={maxTemp}
          currentTemp={state.currentTemp}
          title={state.statusText}
          titleColor={state.statusColor}
        />
      </View>
      <Touch
        role="switch"
        on={state.keyLock}
        label={t('SHEBEICAOZUO按键锁')}
        hitSlop={8}
        onPress={() => (state.keyLock = !state.keyLock)}
      >
        <Icon name={state.keyLock ? 'unlocked' : 'lock'} size={28} color={colors.quiet} />
      </Touch>
    </Card>
  );
});

/**
 * Combines the power switch, the facts and the four gauges. The power goes through `togglePower`
 * instead of an assignment to `powerOn`, because the speeds must change together with it.
 */
const FansCard = observer(({ fan }: { fan: Fan }) => {
  // Reading these fields during the render is what subscribes the card to them. `runSeconds`
  // counts seconds, so this card renders again about once a second while the fans run.
  const { powerOn, runSeconds, fans } = fan.state;
  // Pairs of label and value. The label is also the React key of its line, so no two labels may be
  // the same. The frequency is a fixed text, while the duty cycle and the running time come from
  // the fan.
  const facts = [
    [keepChinese('PWM 频率'), '25.0 kHz'],
    [keepChinese('当前占空比'), `${roundDecimal(fan.getBaseDuty(), 1)}%`],
    [keepChinese('运行时间'), formatRunTime(runSeconds)],
  ];
  // The indexes 0 to 3 are positions in `fans` and also choose the colours in `FanGauge`. A fifth
  // fan would need an entry in both.
  return (
    <Card style={styles.padded}>
      <View style={styles.power}>
        <RelayButton small on={powerOn} caption="" onPress={() => fan.togglePower()} />
        <View style={styles.facts} testID="facts">
          {facts.map(([label, value]) => (
            <View key={label} style={styles.spread}>
              <Text style={styles.quiet}>{label}</Text>
              <Text style={styles.value}>{value}</Text>
            </View>
          ))}
        </View>
      </View>
      <View style={styles.spread}>
        {[0, 1, 2, 3].map(index => (
          <FanGauge key={index} index={index} rpm={fans[index]!} />
        ))}
      </View>
    </Card>
  );
});

/**
 * The slider is controlled: it shows `manuDuty`, and a drag reaches that field through
 * `updateManuDuty`, which also brings the speeds up to date. Steps of 0.1 can leave binary
 * fractions such as 0.30000000000000004, so the header rounds to one decimal. The marks are spread
 * evenly over the width, which fits their equal distances of 25.
 */
const ManualDuty = observer(({ fan }: { fan: Fan }) => (
  <View>
    <CardHeader title={keepChinese('占空比')}>
      <Text style={styles.value}>{`${roundDecimal(fan.state.manuDuty, 1)}%`}</Text>
    </CardHeader>
    <DragSlider
      label={keepChinese('占空比')}
      value={fan.state.manuDuty}
      maximumValue={100}
      step={0.1}
      onValueChange={duty => fan.updateManuDuty(duty)}
    />
    <View style={styles.spread}>
      {[0, 25, 50, 75, 100].map(mark => (
        <Text key={mark} style={styles.mark}>{`${mark}%`}</Text>
      ))}
    </View>
  </View>
));

/**
 * Shows the slider in manual mode, and otherwise the curve with a link to its editor. The choice
 * goes through `setMode`, because a new mode also means a new duty cycle and the fans must follow
 * at once. The preview draws the shared `pts` and not a value from the fan's state.
 */
const ModeCard = observer(({ fan }: { fan: Fan }) => (
  <Card style={styles.mode}>
    <SegmentedControl<'manu' | 'auto'>
      label={t('SHEBEICAOZUO模式')}
      choices={[
        { label: keepChinese('手动'), value: 'manu' },
        { label: keepChinese('自动'), value: 'auto' },
      ]}
      selected={fan.state.mode}
      onChoice={mode => fan.setMode(mode)}
    />
    {fan.state.mode === 'manu' ? (
      <ManualDuty fan={fan} />
    ) : (
      <View>
        <CardHeader title={keepChinese('温控曲线（温度→占空比）')}>
          <Touch role="link" hitSlop={12} onPress={() => fan.openCurveEditor()}>
            <Text style={styles.link}>{keepChinese('编辑 ›')}</Text>
          </Touch>
        </CardHeader>
        <CurveDrawing pts={pts} variant="preview" />
      </View>
    )}
  </Card>
));

/**
 * `threshold` and `switchName` are names of fields in the fan's state. `as const` keeps them as
 * literal types, so `state[threshold]` is typed as a number and `state[switchName]` as a boolean.
 * With plain strings, the reads and assignments in `AlarmsCard` would not compile.
 */
const alarms = [
  { name: keepChinese('高温'), threshold: 'highAlarm', switchName: 'highAlarmOn' },
  { name: keepChinese('低温'), threshold: 'lowAlarm', switchName: 'lowAlarmOn' },
] as const;

/**
 * Shows the status and edits the two alarms through the field names in `alarms`. A new threshold
 * or a switched alarm does not change the status by itself: the status is decided again when the
 * next temperature sample arrives.
 */
const AlarmsCard = observer(({ fan }: { fan: Fan }) => {
  const { state } = fan;
  return (
    <Card>
      <View style={styles.status}>
        <View style={[styles.dot, { backgroundColor: state.statusColor }]} />
        <View style={styles.fill}>
          <Row
            label={keepChinese('当前状态')}
            last
            value={
              <Text style={[styles.value, { color: state.statusColor }]} testID="status">
                {state.statusText}
              </Text>
            }
          />
        </View>
      </View>
      {alarms.map(({ name, threshold, switchName }) => (
        <CheckboxRow
          key={switchName}
          on={state[switchName]}
          text={name}
          onPress={() => (state[switchName] = !state[switchName])}
        >
          <StoredNumberField
            label={name}
            unit="℃"
            value={state[threshold]}
            format={{ negative: true }}
            onEdit={number => (state[threshold] = number)}
          />
        </CheckboxRow>
      ))}
    </Card>
  );
});

/**
 * A line needs two points, so the card stays hidden until the second sample. The check also
 * protects `TempChart`, which reads the newest sample without testing for an empty list.
 */
const HistoryCard = observer(({ fan: { state } }: { fan: Fan }) =>
  state.tempHistory.length < 2 ? null : (
    <Card style={styles.chart}>
      <CardHeader title={keepChinese('实时温度曲线')} />
      <TempChart samples={state.tempHistory} />
    </Card>
  ),
);

/**
 * Reads nothing from the fan's state and just hands the fan to the cards, so a change renders the
 * cards that use the value and not the whole page. A state value read directly here would not be
 * tracked by this component, so it belongs in a card.
 */
const FanView = ({ screen: fan }: { screen: Fan }) => (
  <Page>
    <Text style={styles.demoNote}>{t('页面仅供演示')}</Text>
    <TempCard fan={fan} />
    <FansCard fan={fan} />
    <ModeCard fan={fan} />
    <AlarmsCard fan={fan} />
    <HistoryCard fan={fan} />
  </Page>
);

export default createScreen(Fan, FanView);

/**
 * The components above can use these styles although they are declared last, because they read
 * them when they render, after the module has loaded.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  demoNote: { marginHorizontal: 16, marginVertical: 4, textAlign: 'center', color: colors.bad },
  indicator: { flexDirection: 'row', alignItems: 'flex-start', justifyContent: 'space-between', paddingVertical: 14 },
  padded: { paddingVertical: 16, gap: 16 },
  mode: { paddingVertical: 16, gap: 4 },
  power: { flexDirection: 'row', alignItems: 'center', gap: 20 },
  facts: { flex: 1, gap: 6 },
  spread: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  quiet: { color: colors.quiet },
  value: { fontSize: font.text, fontWeight: '600', fontVariant: ['tabular-nums'] },
  mark: { fontSize: font.small, color: colors.quiet },
  link: { fontWeight: '600', color: colors.accentDeep },
  status: { flexDirection: 'row', alignItems: 'center', gap: 17, paddingLeft: 7 },
  dot: { width: 10, height: 10, borderRadius: 5 },
  chart: { paddingBottom: 12 },
});
