/** A channel's limits: a card for each pair, and one for the analog input. */
import { Fragment } from 'react';
import { StyleSheet, View } from 'react-native';

import { asScreens } from '../../../navigation/asScreen';
import { t } from '../../../shell/i18n';
import { Switch } from '../../../widgets/entry/Switch';
import { ValueBox } from '../../../widgets/entry/NumberField';
import { Card, CardHead, Page } from '../../../widgets/Page';
import { Segments } from '../../../widgets/entry/Segments';
import { DragSlider } from '../../../widgets/slider/DragSlider';
import { useDraggedText } from '../../../widgets/slider/useDraggedText';
import { Text } from '../../../widgets/Text';
import { colors, font, space } from '../../../widgets/theme';
import { KeypadView } from '../../kit/entry/KeypadView';
import { scaled } from '../../kit/readings/decimals';
import { dual, single } from '../kinds';
import type { Limits } from '../protocol';
import { Waiting } from '../../kit/page/Waiting';
import { PwmSettingPage } from './PwmSettingPage';

function LimitsView({ screen }: { screen: PwmSettingPage }) {
  const { limits } = screen;
  if (!limits) return <Waiting />;
  return (
    <Page testID="limits">
      {screen.ranges.map(range => (
        <Card key={range.title} style={styles.card}>
          <CardHead title={range.title}>
            <Text style={styles.hint}>{range.hint}</Text>
          </CardHead>
          <View style={styles.line}>
            {range.bounds.map((bound, n) => (
              <Fragment key={bound.slot}>
                {n ? <Text style={styles.between}>~</Text> : null}
                <ValueBox
                  label={bound.title}
                  value={bound.text}
                  onPress={() => screen.edit(range, bound)}
                  style={styles.box}
                  testID={bound.slot}
                />
              </Fragment>
            ))}
          </View>
        </Card>
      ))}
      <AnalogCard screen={screen} limits={limits} />
      <KeypadView keypad={screen.keypad} />
    </Page>
  );
}

function AnalogCard({
  screen,
  limits: { analogControlMode: mode, analogMax },
}: {
  screen: PwmSettingPage;
  limits: Limits;
}) {
  const targets = [
    { label: t('控制频率'), value: 1 },
    { label: t('控制占空比'), value: 2 },
  ];
  return (
    <Card style={styles.card}>
      <CardHead title={t('模拟量控制')}>
        <Switch on={mode !== 0} label={t('模拟量控制')} onPress={() => screen.setAnalogControl(mode ? 0 : 1)} />
      </CardHead>
      <Text style={styles.hint}>{t('由ADC输入决定参数')}</Text>
      {mode ? (
        <View style={styles.analog}>
          <Text>{t('控制目标')}</Text>
          <Segments
            label={t('控制目标')}
            choices={targets}
            marked={mode}
            onChoice={to => screen.setAnalogControl(to)}
          />
          <FullScale screen={screen} analogMax={analogMax} />
        </View>
      ) : null}
    </Card>
  );
}

function FullScale({ screen, analogMax }: { screen: PwmSettingPage; analogMax: number }) {
  const label = t('模拟信号最大量程');
  const dragged = useDraggedText({
    textOf: String,
    onSlidingComplete: volts => screen.setAnalogMax(volts),
  });
  return (
    <View style={styles.fullScale}>
      <View style={styles.line}>
        <Text>{label}</Text>
        <Text style={styles.volts} testID="analogMax">
          {dragged.text ?? scaled(analogMax, 1, 1) ?? '--'}V
        </Text>
      </View>
      <DragSlider
        label={label}
        value={analogMax / 10}
        minimumValue={2}
        maximumValue={10}
        step={0.1}
        {...dragged.handlers}
        testID="analogMax-slider"
      />
      <View style={styles.line}>
        <Text style={styles.hint}>2.0V</Text>
        <Text style={styles.hint}>10.0V</Text>
      </View>
    </View>
  );
}

export default asScreens(PwmSettingPage, LimitsView, { dual, single });

const styles = StyleSheet.create({
  card: { paddingBottom: space },
  hint: { color: colors.quiet, fontSize: font.small },
  line: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 12 },
  between: { color: colors.quiet, fontSize: font.text },
  box: { flex: 1, height: 44, justifyContent: 'center' },
  analog: { marginTop: space, gap: 10 },
  fullScale: { marginTop: 8 },
  volts: { color: colors.accentDeep, fontSize: font.text, fontWeight: '600', fontVariant: ['tabular-nums'] },
});
