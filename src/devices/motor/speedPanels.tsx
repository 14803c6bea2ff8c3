/** The panels with the motor's switch, frequency and duty cycle. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { t, type TextKey } from '../../shell/i18n';
import { Switch } from '../../widgets/entry/Switch';
import { ValueBox } from '../../widgets/entry/NumberField';
import { Card, CardHeader, Row } from '../../widgets/Page';
import { Slider } from '../../widgets/slider/Slider';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { PendingField } from '../kit/entry/PendingField';
import { BigReading } from '../kit/page/BigReading';
import { RelayButton } from '../kit/page/RelayButton';
import {
  frequencyUnits,
  getdutyShow,
  getSliderVal,
  type Quantity,
  setFreqBySliderValue,
  workModes,
} from './quantities';
import type { Motor } from './Motor';
import type { MotorValue } from './MotorDialogs';
import type { MotorField } from './MotorFields';

const LabelledReading = ({
  value,
  unit,
  caption,
  testID,
}: Record<'unit' | 'caption' | 'testID', string> & { value?: string }) => (
  <View style={styles.reading}>
    <BigReading small value={value} unit={value && unit} testID={testID} />
    <Text style={styles.caption}>{caption}</Text>
  </View>
);

export const StatusPanel = observer(({ motor }: { motor: Motor }) => {
  const { freq, duty, workMode, kaiGuan } = motor.state;
  return (
    <Card>
      <CardHeader title={t('INDEXWENDU01状态')} />
      <View style={styles.status}>
        <LabelledReading
          value={freq.value}
          unit={freq.unit === frequencyUnits.kilohertz ? 'Khz' : 'Hz'}
          caption={t('SHEBEICAOZUO频率')}
          testID="freq"
        />
        <RelayButton small on={kaiGuan} onPress={() => motor.kaiGuan()} />
        <LabelledReading value={getdutyShow(duty, workMode)} unit="%" caption={t('SC1000219')} testID="duty" />
      </View>
    </Card>
  );
});

interface RangeSliderProps {
  motor: Motor;
  slider: 'freq' | 'duty';
  label: string;
  /** The reported value with its limits, as positions of the slider. */
  range: { lower: number; value: number; upper: number };
  isLocked?: boolean;
  onSlidingComplete: (position: number) => void;
}

const RangeSlider = observer(
  ({ motor, slider, label, range: { lower, value, upper }, isLocked, onSlidingComplete }: RangeSliderProps) => {
    const isKnown = !Number.isNaN(value) && lower <= upper;
    const isDisabled = isLocked || !isKnown;
    const rangeAndValue = isKnown
      ? {
          minimumValue: lower,
          maximumValue: upper,
          value: getSliderVal(motor.draggedPositions[slider] ?? value, upper, lower),
        }
      : { maximumValue: 1, value: 0 };
    return (
      <View style={[styles.track, isDisabled && styles.locked]}>
        <Slider
          label={label}
          {...rangeAndValue}
          disabled={isDisabled}
          onValueChange={position => motor.onSliderDrag(slider, position)}
          onSlidingComplete={onSlidingComplete}
          onSlidingCancel={() => (motor.draggedPositions[slider] = undefined)}
          testID={`${slider}-slider`}
        />
      </View>
    );
  },
);

export const FrequencyPanel = observer(({ motor }: { motor: Motor }) => {
  const { state, draggedPositions, dialogs } = motor;
  const renderRow = (name: TextKey, field: MotorValue, { value, unit }: Quantity = state[field]) => (
    <Row
      label={`${t(name)}: `}
      last={field === 'freq'}
      value={
        <ValueBox
          label={t(name)}
          value={value}
          unit={value && (unit === frequencyUnits.kilohertz ? 'KHz' : 'Hz')}
          onPress={() => dialogs.openValueDialog(field)}
          style={styles.box}
          testID={`edit-${field}`}
        />
      }
    />
  );
  const draggedFreq =
    draggedPositions.freq === undefined ? undefined : setFreqBySliderValue(draggedPositions.freq, state.workMode);
  return (
    <Card>
      <CardHeader title={t('SHEBEICAOZUO频率设置')} />
      {renderRow('SHEBEICAOZUO下限', 'freqLowerLimit')}
      {renderRow('SHEBEICAOZUO上限', 'freqTopLimit')}
      {renderRow('SHEBEICAOZUO频率', 'freq', draggedFreq)}
      <RangeSlider
        motor={motor}
        slider="freq"
        label={t('SHEBEICAOZUO频率')}
        range={{ lower: state.freqSliderLowerLimit, value: state.freqSliderValue, upper: state.freqSliderTopLimit }}
        onSlidingComplete={position => motor.sendSliderFrequency(position)}
      />
    </Card>
  );
});

export const DutyPanel = observer(({ motor }: { motor: Motor }) => {
  const { state, draggedPositions, fields } = motor;
  const isAnalog = state.moNiLiang === 1;
  const renderRow = (name: TextKey, field: MotorField, raw: number) => (
    <Row
      label={`${t(name)}: `}
      last={field === 'duty'}
      value={
        <PendingField
          edit={fields.pendingEdit}
          field={field}
          reported={getdutyShow(raw, state.workMode)}
          label={t(name)}
          unit="%"
          maxLength={state.workMode === workModes.fine ? 5 : 3}
          keyboardType="numeric"
          readOnly={isAnalog || !state.hasStatus}
          style={styles.box}
          testID={`edit-${field}`}
        />
      }
    />
  );
  return (
    <Card>
      <CardHeader title={t('SHEBEICAOZUO占空比设置')}>
        <Text style={styles.analog}>{t('DIANJI模拟量控制')}</Text>
        <Switch
          on={state.hasStatus ? isAnalog : undefined}
          label={t('DIANJI模拟量控制')}
          onPress={() => motor.toggleSwitch('0_10v')}
        />
      </CardHeader>
      {renderRow('SHEBEICAOZUO下限', 'dutyLower', state.dutyLowerLimit)}
      {renderRow('SHEBEICAOZUO上限', 'dutyTop', state.dutyTopLimit)}
      {renderRow('DIANJI占空比', 'duty', draggedPositions.duty ?? state.duty)}
      <RangeSlider
        motor={motor}
        slider="duty"
        label={t('DIANJI占空比')}
        range={{ lower: state.dutyLowerLimit, value: state.duty, upper: state.dutyTopLimit }}
        isLocked={isAnalog}
        onSlidingComplete={position => motor.sendSliderDuty(position)}
      />
    </Card>
  );
});

const styles = StyleSheet.create({
  // On narrow phones, "100.0%" only fits if the row extends into the card's margin.
  status: { flexDirection: 'row', alignItems: 'center', marginHorizontal: -12, paddingBottom: 16 },
  reading: { flex: 1, alignItems: 'center', gap: 4 },
  caption: { fontSize: font.small, color: colors.quiet },
  box: { width: 104 },
  track: { paddingHorizontal: 13, paddingTop: 4, paddingBottom: 14 },
  locked: { opacity: 0.4 },
  analog: { fontSize: font.small, color: colors.quiet },
});
