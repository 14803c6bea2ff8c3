/** The screen of a thermostat with a temperature program. */
import { Screen } from '../../../navigation/Screen';
import { reloadDeviceList } from '../../../shell/events';
import { keepChinese } from '../../../shell/i18n';
import { deviceFromParams } from '../../kit/binding/deviceFromParams';
import { DeviceBinding } from '../../kit/binding/DeviceBinding';
import { StorageChartHistory } from '../../kit/history/StorageChartHistory';
import { statusPositions } from '../../kit/readings/statusPositions';
import type { DeviceParams } from '../../record';
import { Calibration } from '../controls/Calibration';
import { Fields, createValueFieldConfig } from '../controls/Fields';
import { Switches } from '../controls/Switches';
import { Timers } from '../controls/Timers';
import { threeDigitDelay, type ValueName, Values } from '../controls/Values';
import { quoteUnlessNumber, type Dialect, ThermostatLink } from '../link/ThermostatLink';
import { TemperatureProgram, type SegmentField } from './TemperatureProgram';

const dialect: Dialect = {
  formatValue: quoteUnlessNumber,
  lan: 'thermostatVariant',
  hidesLanAddress: true,
  modelPosition: statusPositions.thermostat.model,
  firmwarePosition: statusPositions.thermostat.firmware,
  usesModelRules: true,
  ruleOverrides: { maxOffset: { C: 50, F: 90 } },
  setPointTitles: {
    setPointTitle: { fixed: keepChinese('目标') },
    hysteresisTitle: { fixed: keepChinese('回差') },
  },
  isSensorFault: code => code === 1,
};

const isSegmentField = (key: string): key is SegmentField => /\d$/.test(key);

export class ProgramThermostat extends Screen<DeviceParams> {
  protected override readonly toastPosition = 'top';
  readonly device = deviceFromParams(this);
  readonly link: ThermostatLink = new ThermostatLink(this, this.device, dialect, {
    onProgramReport: param => this.program.applyReport(param),
    needsData: () => !this.program.state.sanDuanWenDuShuJu,
  });
  readonly program = new TemperatureProgram(this.link);
  readonly switches = new Switches(this, this.link);
  readonly values = new Values(this, this.link, { delay: threeDigitDelay });
  readonly fields = new Fields<ValueName | SegmentField>(this, key =>
    isSegmentField(key)
      ? this.program.getFieldConfig(key)
      : createValueFieldConfig(this.link, this.values, key, key === 'hysteresis' ? 'sending' : undefined),
  );
  readonly calibration = new Calibration(this.link);
  readonly history = new StorageChartHistory(this, this.device, {
    days: 7,
    usesFahrenheit: () => this.link.state.status?.unit === 'F',
  });

  protected override onOpen() {
    const { navigation, link, device, history } = this;
    this.setHeaderAction(() => navigation.navigate('SheBeiCaoZuoIndexWenDuCaoZuoScreen', link.createSettingsParams()));
    void history.chaXunShuJu();
    // Sends the same requests as the other thermostat screens, although this one shows no timers, delays or loops.
    new Timers(this, device, link).load();
    link.open();
    new DeviceBinding(this, device).loadShareCount();
    this.listen('refWenDuParam', () => void history.chaXunShuJu());
  }

  protected override onClose() {
    reloadDeviceList();
  }
}
