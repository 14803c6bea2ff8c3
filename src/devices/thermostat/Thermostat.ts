/** The screen of thermostats with one relay. Liquid level controllers use it too. */
import type { RouteName } from '../../navigation/routes';
import { type ScreenNavigation, Screen } from '../../navigation/Screen';
import { reloadDeviceList } from '../../shell/events';
import { keepChinese } from '../../shell/i18n';
import type { IconName } from '../../widgets/Icon';
import { deviceFromParams } from '../kit/binding/deviceFromParams';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { SqliteChartHistory } from '../kit/history/SqliteChartHistory';
import { statusPositions } from '../kit/readings/statusPositions';
import type { DeviceParams } from '../record';
import { Calibration } from './controls/Calibration';
import { Switches } from './controls/Switches';
import { ThermostatInching } from './controls/ThermostatInching';
import { type TimerOptions, Timers } from './controls/Timers';
import { threeDigitDelay, type ValueLimits, Values } from './controls/Values';
import { levelRules } from './link/levelRules';
import { getCustomLabel } from './link/models';
import { quoteUnlessNumber, type Dialect, quoteValue, ThermostatLink } from './link/ThermostatLink';

export interface Family extends Dialect, ValueLimits, TimerOptions {
  settingsPage: RouteName;
  /** Whether the screen loads the number of accounts that the device is shared with. */
  loadsShareCount?: true;
  /** Whether the family includes the product that has its own label above the chart. */
  hasCustomLabel: boolean;
  /** The icon of the emergency stop button while the device isn't stopped. */
  runningIcon: IconName;
}

const base: Family = {
  formatValue: quoteValue,
  lan: 'thermostat',
  modelPosition: 20,
  firmwarePosition: 21,
  usesModelRules: false,
  isSensorFault: code => code !== 0,
  delay: { range: [0, 9999, 'INDEXWENDU0109999之间'], digits: 4 },
  allowsNegativeAddress: true,
  settingsPage: 'SheBeiCaoZuoIndexWenDuCaoZuoScreen',
  hasCustomLabel: false,
  runningIcon: 'check',
};

/** Two families of thermostats, whose messages have different formats, and the liquid level controllers. */
const families = {
  base,
  second: {
    formatValue: quoteUnlessNumber,
    lan: 'thermostatVariant',
    modelPosition: statusPositions.thermostat.model,
    firmwarePosition: statusPositions.thermostat.firmware,
    usesModelRules: true,
    isSensorFault: code => code === 1,
    delay: threeDigitDelay,
    allowsNegativeAddress: false,
    settingsPage: base.settingsPage,
    hasCustomLabel: true,
    runningIcon: 'play',
  },
  level: {
    ...base,
    ruleOverrides: levelRules,
    hidesLanAddress: true,
    loadsShareCount: true,
    passesChannelUnchanged: true,
    schedule: { route: 'FenDuanWenKongYeWeDingZhiScreen', title: { fixed: keepChinese('液位预约') } },
    settingsPage: 'SheBeiCaoZuoIndexWenDuCaoZuoYeWeiDingZhiScreen',
  },
} satisfies Record<string, Family>;

export class Thermostat extends Screen<DeviceParams> {
  protected override readonly toastPosition = 'top';
  readonly device = deviceFromParams(this);
  readonly link: ThermostatLink;
  readonly switches: Switches;
  readonly values: Values;
  readonly calibration: Calibration;
  readonly inching: ThermostatInching;
  readonly timers: Timers;
  readonly history: SqliteChartHistory;

  constructor(
    navigation: ScreenNavigation<DeviceParams>,
    readonly family: Family,
  ) {
    super(navigation);
    const link = new ThermostatLink(this, this.device, family, {
      onInchingReport: (mode, seconds) => this.inching.applyReport(mode, seconds),
    });
    this.link = link;
    this.switches = new Switches(this, link);
    this.values = new Values(this, link, family);
    this.calibration = new Calibration(link);
    this.inching = new ThermostatInching(this, link);
    this.timers = new Timers(this, this.device, link, family);
    const measuresTemperature = !family.ruleOverrides?.unitSign;
    const usesFahrenheit = () => measuresTemperature && link.state.status?.unit === 'F';
    this.history = new SqliteChartHistory(this, this.device, usesFahrenheit);
  }

  get customLabel(): string | undefined {
    return this.family.hasCustomLabel ? getCustomLabel(this.device) : undefined;
  }

  protected override onOpen() {
    this.setHeaderAction(() => this.gengDuoCaoZuo());
    void this.history.chaXunShuJu();
    this.timers.load();
    this.link.open();
    if (this.family.loadsShareCount) new DeviceBinding(this, this.device).loadShareCount();
    this.listen('refWenDuParam', () => void this.history.chaXunShuJu());
  }

  protected override onClose() {
    reloadDeviceList();
  }

  /** "More operations": opens the settings page. */
  gengDuoCaoZuo(): void {
    this.navigation.navigate(this.family.settingsPage, this.link.createSettingsParams());
  }
}

export class BaseThermostat extends Thermostat {
  constructor(navigation: ScreenNavigation<DeviceParams>) {
    super(navigation, families.base);
  }
}

export class SecondThermostat extends Thermostat {
  constructor(navigation: ScreenNavigation<DeviceParams>) {
    super(navigation, families.second);
  }
}

export class LevelController extends Thermostat {
  constructor(navigation: ScreenNavigation<DeviceParams>) {
    super(navigation, families.level);
  }
}
