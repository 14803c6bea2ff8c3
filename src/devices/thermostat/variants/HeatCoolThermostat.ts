/** The screen of a thermostat with one relay for heating and one for cooling. */
import { Screen } from '../../../navigation/Screen';
import { reloadDeviceList } from '../../../shell/events';
import { deviceFromParams } from '../../kit/binding/deviceFromParams';
import { DeviceBinding } from '../../kit/binding/DeviceBinding';
import { SqliteChartHistory } from '../../kit/history/SqliteChartHistory';
import { statusPositions } from '../../kit/readings/statusPositions';
import type { DeviceParams } from '../../record';
import { Calibration } from '../controls/Calibration';
import { Fields, createValueFieldConfig } from '../controls/Fields';
import { Switches } from '../controls/Switches';
import { Timers } from '../controls/Timers';
import { threeDigitDelay, type ValueName, Values } from '../controls/Values';
import { quoteUnlessNumber, type Dialect, ThermostatLink } from '../link/ThermostatLink';

const dialect: Dialect = {
  formatValue: quoteUnlessNumber,
  lan: 'thermostatVariant',
  exportsBrokerReportsOnly: true,
  modelPosition: statusPositions.thermostat.model,
  firmwarePosition: statusPositions.thermostat.firmware,
  usesModelRules: true,
  ruleOverrides: { setPointTitle: 'DIANRETAN设定温度', hysteresisTitle: 'INDEXWENDU01回差温度', hasDirection: false },
  isSensorFault: code => code !== 0,
};

export class HeatCoolThermostat extends Screen<DeviceParams> {
  protected override readonly toastPosition = 'top';
  readonly device = deviceFromParams(this);
  readonly link: ThermostatLink = new ThermostatLink(this, this.device, dialect);
  readonly switches = new Switches(this, this.link);
  readonly values = new Values(this, this.link, { delay: threeDigitDelay });
  readonly fields = new Fields<ValueName>(this, name =>
    createValueFieldConfig(this.link, this.values, name, name === 'hysteresis' ? undefined : 'typing'),
  );
  readonly calibration = new Calibration(this.link);
  readonly history = new SqliteChartHistory(this, this.device, () => this.link.state.status?.unit === 'F');

  protected override onOpen() {
    const { navigation, link, device, history } = this;
    this.setHeaderAction(() => navigation.navigate('SheBeiCaoZuoIndexWenDuCaoZuoScreen', link.createSettingsParams()));
    // Sends the same requests as the other thermostat screens, although this one shows no timers, delays or loops.
    new Timers(this, device, link).load();
    link.open();
    new DeviceBinding(this, device, { networkErrorAlerts: { shares: true } }).loadShareCount();
    this.listen('refWenDuParam', () => void history.chaXunShuJu());
    void history.chaXunShuJu();
  }

  protected override onClose() {
    reloadDeviceList();
  }
}
