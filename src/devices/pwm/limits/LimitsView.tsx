/** The limits of a channel: a card for each pair of limits, and one for the analog input. */
import { Fragment } from 'react';
import { StyleSheet, View } from 'react-native';

import { createScreenVariants } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Switch } from '../../../widgets/entry/Switch';
import { ValueBox } from '../../../widgets/entry/NumberField';
import { Card, CardHeader, Page } from '../../../widgets/Page';
import { SegmentedControl } from '../../../widgets/entry/SegmentedControl';
import { DragSlider } from '../../../widgets/slider/DragSlider';
import { useSliderLabel } from '../../../widgets/slider/useSliderLabel';
import { Text } from '../../../widgets/Text';
import { colors, font, cardPadding } from '../../../widgets/theme';
import { KeypadView } from '../../kit/entry/KeypadView';
import { formatRawNumber } from '../../kit/readings/decimals';
import { dual, single } from '../generatorKinds';
import { analogTargets, type Limits } from '../protocol';
import { WhileOnline } from '../../kit/page/OfflineView';
import { WaitingForDevice } from '../../kit/page/WaitingForDevice';
import { PwmSettingPage } from './PwmSettingPage';

function LimitsView({ screen }: { screen: PwmSettingPage }) {
  const { limits, link } = screen;
  if (!limits) return <WaitingForDevice />;
  return (
    <Page testID="limits">
      <WhileOnline isOnline={link.isOnline}>
        {screen.ranges.map(range => (
          <Card key={range.title} style={styles.card}>
            <CardHeader title={range.title}>
              <Text style={styles.hint}>{range.hint}</Text>
            </CardHeader>
            <View style={styles.line}>
              {range.bounds.map((bound, n) => (
                <Fragment key={bound.field}>
                  {n ? <Text style={styles.between}>~</Text> : null}
                  <ValueBox
                    label={bound.title}
                    value={bound.text}
                    onPress={() => screen.editBound(range, bound)}
                    style={styles.box}
                    testID={bound.field}
                  />
                </Fragment>
              ))}
            </View>
          </Card>
        ))}
        <AnalogCard screen={screen} limits={limits} />
      </WhileOnline>
      <KeypadView keypad={screen.keypad} />
    </Page>
  );
}

function AnalogCard({ screen, limits: { analogControlMode, analogMax } }: { screen: PwmSettingPage; limits: Limits }) {
  const targets = [
    { label: t('控制频率'), value: analogTargets.frequency },
    { label: t('控制占空比'), value: analogTargets.dutyCycle },
  ];
  const isOn = analogControlMode !== analogTargets.none;
  return (
    <Card style={styles.card}>
      <CardHeader title={t('模拟量控制')}>
        <Switch
          on={isOn}
          label={t('模拟量控制')}
          onPress={() => screen.setAnalogControl(isOn ? analogTargets.none : analogTargets.frequency)}
        />
      </CardHeader>
      <Text style={styles.hint}>{t('由ADC输入决定参数')}</Text>
      {isOn ? (
        <View style={styles.analog}>
          <Text>{t('控制目标')}</Text>
          <SegmentedControl
            label={t('控制目标')}
            choices={targets}
            selected={analogControlMode}
            onChoice={target => screen.setAnalogControl(target)}
          />
          <FullScaleSlider screen={screen} analogMax={analogMax} />
        </View>
      ) : null}
    </Card>
  );
}

function FullScaleSlider({ screen, analogMax }: { screen: PwmSettingPage; analogMax: number }) {
  const label = t('模拟信号最大量程');
  const sliderLabel = useSliderLabel({
    formatValue: String,
    onSlidingComplete: volts => screen.setAnalogMax(volts),
  });
  return (
    <View style={styles.fullScale}>
      <View style={styles.line}>
        <Text>{label}</Text>
        <Text style={styles.volts} testID="analogMax">
          {sliderLabel.text ?? formatRawNumber(analogMax, 1) ?? '--'}V
        </Text>
      </View>
      <DragSlider
        label={label}
        value={analogMax / 10}
        minimumValue={2}
        maximumValue={10}
        step={0.1}
        {...sliderLabel.handlers}
        testID="analogMax-slider"
      />
      <View style={styles.line}>
        <Text style={styles.hint}>2.0V</Text>
        <Text style={styles.hint}>10.0V</Text>
      </View>
    </View>
  );
}

export default createScreenVariants(PwmSettingPage, LimitsView, { dual, single });

const styles = StyleSheet.create({
  card: { paddingBottom: cardPadding },
  hint: { color: colors.quiet, fontSize: font.small },
  line: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 12 },
  between: { color: colors.quiet, fontSize: font.text },
  box: { flex: 1, height: 44, justifyContent: 'center' },
  analog: { marginTop: cardPadding, gap: 10 },
  fullScale: { marginTop: 8 },
  volts: { color: colors.accentDeep, fontSize: font.text, fontWeight: '600', fontVariant: ['tabular-nums'] },
});
