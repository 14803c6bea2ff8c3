/** The motor's four times, each with the tick that switches it on. */
import { observer } from 'mobx-react-lite';
import { StyleSheet } from 'react-native';

import { t, type TextKey } from '../../shell/i18n';
import { ValueBox } from '../../widgets/entry/NumberField';
import { Card, CardHead } from '../../widgets/Page';
import { PendingField } from '../kit/entry/PendingField';
import { TickRow } from '../kit/page/TickRow';
import type { Motor } from './Motor';
import { timeUnitOf } from './MotorDialogs';
import { shown, switches } from './status';

const times = [
  { tick: 'dly_sw', name: 'SHEBEICAOZUO延时启动时间', field: 'yanShiTime' },
  { tick: 'opt_sw', name: 'SHEBEICAOZUO最大运行时间', field: 'zuiDaTime' },
] as const;
const softTimes = [
  { tick: 'st_sw', name: 'SHEBEICAOZUO软启动', key: 'softStart', field: 'ruanQiDongTime' },
  { tick: 'sp_sw', name: 'SHEBEICAOZUO软停止', key: 'softStop', field: 'ruanTingZhiTime' },
] as const;

function tickOf(motor: Motor, method: keyof typeof switches, name: TextKey) {
  const told = motor.state[switches[method]];
  return {
    on: Number.isNaN(told) ? undefined : Boolean(told),
    text: `${t(name)}: `,
    onPress: () => motor.flip(method),
  };
}

export const TimePanel = observer(({ motor }: { motor: Motor }) => (
  <Card>
    <CardHead title={t('SHEBEICAOZUO时间设置')} />
    {times.map(({ tick, name, field }) => {
      const { value, unit } = motor.state[field];
      return (
        <TickRow key={tick} {...tickOf(motor, tick, name)}>
          <ValueBox
            label={t(name)}
            value={value}
            unit={value && timeUnitOf(unit)}
            onPress={() => motor.dialogs.openValue(field)}
            style={styles.box}
            testID={`edit-${field}`}
          />
        </TickRow>
      );
    })}
  </Card>
));

export const SoftStartPanel = observer(({ motor }: { motor: Motor }) => (
  <Card>
    <CardHead title={t('SHEBEICAOZUO软启动设置')} />
    {softTimes.map(({ tick, name, key, field }) => (
      <TickRow key={tick} {...tickOf(motor, tick, name)}>
        <PendingField
          edit={motor.fields.edit}
          field={key}
          reported={shown(motor.state[field])}
          label={t(name)}
          unit={t('SC1000310')}
          keyboardType="numeric"
          readOnly={!motor.state.hasStatus}
          testID={`edit-${key}`}
        />
      </TickRow>
    ))}
  </Card>
));

const styles = StyleSheet.create({ box: { width: 104 } });
