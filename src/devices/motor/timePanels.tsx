/**
 * The panels for the motor's start delay, maximum running time, soft start and soft stop. Each time has a checkbox that
 * enables it.
 */
import { observer } from 'mobx-react-lite';
import { StyleSheet } from 'react-native';

import { t, type TextKey } from '../../shell/i18n';
import { ValueBox } from '../../widgets/entry/NumberField';
import { Card, CardHeader } from '../../widgets/Page';
import { PendingField } from '../kit/entry/PendingField';
import { CheckboxRow } from '../kit/page/CheckboxRow';
import type { Motor } from './Motor';
import { timeUnitText } from './MotorDialogs';
import { formatNumber, switchFields } from './status';

const times = [
  { method: 'dly_sw', name: 'SHEBEICAOZUO延时启动时间', field: 'yanShiTime' },
  { method: 'opt_sw', name: 'SHEBEICAOZUO最大运行时间', field: 'zuiDaTime' },
] as const;
const softTimes = [
  { method: 'st_sw', name: 'SHEBEICAOZUO软启动', key: 'softStart', field: 'ruanQiDongTime' },
  { method: 'sp_sw', name: 'SHEBEICAOZUO软停止', key: 'softStop', field: 'ruanTingZhiTime' },
] as const;

function createCheckboxProps(motor: Motor, method: keyof typeof switchFields, name: TextKey) {
  const reportedValue = motor.state[switchFields[method]];
  return {
    on: Number.isNaN(reportedValue) ? undefined : Boolean(reportedValue),
    text: `${t(name)}: `,
    onPress: () => motor.toggleSwitch(method),
  };
}

export const TimePanel = observer(({ motor }: { motor: Motor }) => (
  <Card>
    <CardHeader title={t('SHEBEICAOZUO时间设置')} />
    {times.map(({ method, name, field }) => {
      const { value, unit } = motor.state[field];
      return (
        <CheckboxRow key={method} {...createCheckboxProps(motor, method, name)}>
          <ValueBox
            label={t(name)}
            value={value}
            unit={value && timeUnitText(unit)}
            onPress={() => motor.dialogs.openValueDialog(field)}
            style={styles.box}
            testID={`edit-${field}`}
          />
        </CheckboxRow>
      );
    })}
  </Card>
));

export const SoftStartPanel = observer(({ motor }: { motor: Motor }) => (
  <Card>
    <CardHeader title={t('SHEBEICAOZUO软启动设置')} />
    {softTimes.map(({ method, name, key, field }) => (
      <CheckboxRow key={method} {...createCheckboxProps(motor, method, name)}>
        <PendingField
          edit={motor.fields.pendingEdit}
          field={key}
          reported={formatNumber(motor.state[field])}
          label={t(name)}
          unit={t('SC1000310')}
          keyboardType="numeric"
          readOnly={!motor.state.hasStatus}
          testID={`edit-${key}`}
        />
      </CheckboxRow>
    ))}
  </Card>
));

const styles = StyleSheet.create({ box: { width: 104 } });
