/** The page of a thermostat that runs a program of three segments by itself. */
import { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { chinese } from '../../../shell/i18n';
import { deviceOf } from '../../kit/binding/deviceOf';
import { DeviceBinding } from '../../kit/binding/DeviceBinding';
import { StorageChartHistory } from '../../kit/history/StorageChartHistory';
import { places } from '../../kit/readings/places';
import type { DeviceParams } from '../../record';
import { Calibration } from '../controls/Calibration';
import { Fields, valueField } from '../controls/Fields';
import { Switches } from '../controls/Switches';
import { Timers } from '../controls/Timers';
import { shortDelay, type ValueName, Values } from '../controls/Values';
import { bareIfNumber, type Dialect, ThermostatLine } from '../line/ThermostatLine';
import { Program, type SegmentField } from './Program';

const dialect: Dialect = {
  value: bareIfNumber,
  lan: 'thermostatVariant',
  keepsAddress: true,
  modelAt: places.thermostat.model,
  firmwareAt: places.thermostat.firmware,
  hasKinds: true,
  rules: {
    calibration: { C: 50, F: 90 },
    setPointTitle: { fixed: chinese('目标') },
    hysteresisTitle: { fixed: chinese('回差') },
  },
  isSensorFault: code => code === 1,
};

const isSegmentField = (key: string): key is SegmentField => /\d$/.test(key);

export class IndexWenDuZiZhu extends Screen<DeviceParams> {
  protected override readonly toastPlace = 'top';
  readonly device = deviceOf(this);
  readonly line: ThermostatLine = new ThermostatLine(this, this.device, dialect, {
    program: param => this.program.reported(param),
    lacks: () => !this.program.state.sanDuanWenDuShuJu,
  });
  readonly program = new Program(this.line);
  readonly switches = new Switches(this, this.line);
  readonly values = new Values(this, this.line, { delay: shortDelay });
  readonly fields = new Fields<ValueName | SegmentField>(this, key =>
    isSegmentField(key)
      ? this.program.fieldOf(key)
      : valueField(this.line, this.values, key, key === 'hysteresis' ? 'sending' : undefined),
  );
  readonly calibration = new Calibration(this.line);
  readonly history = new StorageChartHistory(this, this.device, {
    days: 7,
    inFahrenheit: () => this.line.state.status?.unit === 'F',
  });

  protected override open() {
    const { place, line, device, history } = this;
    this.fields.edit.open();
    place.setParams({
      navigateCaoZuoPress: () => place.navigate('SheBeiCaoZuoIndexWenDuCaoZuoScreen', line.settingsParams()),
    });
    void history.chaXunShuJu();
    new Timers(this, device, line).open();
    line.open();
    new DeviceBinding(this, device).open();
    this.listen('refWenDuParam', () => void history.chaXunShuJu());
  }

  protected override close() {
    emit('refSheBeiFenLei');
  }
}
