/** The page of a thermostat with a heating and a cooling relay. */
import { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { deviceOf } from '../../kit/binding/deviceOf';
import { DeviceBinding } from '../../kit/binding/DeviceBinding';
import { SqliteChartHistory } from '../../kit/history/SqliteChartHistory';
import { places } from '../../kit/readings/places';
import type { DeviceParams } from '../../record';
import { Calibration } from '../controls/Calibration';
import { Fields, valueField } from '../controls/Fields';
import { Switches } from '../controls/Switches';
import { Timers } from '../controls/Timers';
import { shortDelay, type ValueName, Values } from '../controls/Values';
import { bareIfNumber, type Dialect, ThermostatLine } from '../line/ThermostatLine';

const dialect: Dialect = {
  value: bareIfNumber,
  lan: 'thermostatVariant',
  skipsDatagrams: true,
  modelAt: places.thermostat.model,
  firmwareAt: places.thermostat.firmware,
  hasKinds: true,
  rules: { setPointTitle: 'DIANRETAN设定温度', hysteresisTitle: 'INDEXWENDU01回差温度', hasDirection: false },
  isSensorFault: code => code !== 0,
};

export class IndexWenDu03 extends Screen<DeviceParams> {
  protected override readonly toastPlace = 'top';
  readonly device = deviceOf(this);
  readonly line: ThermostatLine = new ThermostatLine(this, this.device, dialect);
  readonly switches = new Switches(this, this.line);
  readonly values = new Values(this, this.line, { delay: shortDelay });
  readonly fields = new Fields<ValueName>(this, name =>
    valueField(this.line, this.values, name, name === 'hysteresis' ? undefined : 'typing'),
  );
  readonly calibration = new Calibration(this.line);
  readonly history = new SqliteChartHistory(this, this.device, () => this.line.state.status?.unit === 'F');

  protected override open() {
    const { place, line, device, history } = this;
    this.fields.edit.open();
    place.setParams({
      navigateCaoZuoPress: () => place.navigate('SheBeiCaoZuoIndexWenDuCaoZuoScreen', line.settingsParams()),
    });
    new Timers(this, device, line).open();
    line.open();
    new DeviceBinding(this, device, { alerts: { shares: true } }).open();
    this.listen('refWenDuParam', () => void history.chaXunShuJu());
    void history.chaXunShuJu();
  }

  protected override close() {
    emit('refSheBeiFenLei');
  }
}
