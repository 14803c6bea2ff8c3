/** The page of a thermostat with one relay, in its two families, and of the level controller. */
import type { RouteName } from '../../navigation/routes';
import { type Place, Screen } from '../../navigation/Screen';
import { emit } from '../../shell/events';
import { chinese } from '../../shell/i18n';
import type { PictureName } from '../../widgets/Picture';
import { deviceOf } from '../kit/binding/deviceOf';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { SqliteChartHistory } from '../kit/history/SqliteChartHistory';
import { places } from '../kit/readings/places';
import { classOf, type DeviceParams } from '../record';
import { Calibration } from './controls/Calibration';
import { Switches } from './controls/Switches';
import { ThermostatInching } from './controls/ThermostatInching';
import { type TimerDoors, Timers } from './controls/Timers';
import { shortDelay, type ValueLimits, Values } from './controls/Values';
import { levelRules } from './line/level';
import { labelOf } from './line/models';
import { bareIfNumber, type Dialect, quoted, ThermostatLine } from './line/ThermostatLine';

export interface Family extends Dialect, ValueLimits, TimerDoors {
  settingsPage: RouteName;
  /** It asks with how many accounts the device is shared. */
  countsShares?: true;
  /** One product has a label of its own above the chart. */
  hasLabel: boolean;
  /** The emergency stop while it is released. */
  runningPicture: PictureName;
}

const base: Family = {
  value: quoted,
  lan: 'thermostat',
  modelAt: 20,
  firmwareAt: 21,
  hasKinds: false,
  isSensorFault: code => code !== 0,
  delay: { range: [0, 9999, 'INDEXWENDU0109999之间'], digits: 4 },
  addressHasMinus: true,
  settingsPage: 'SheBeiCaoZuoIndexWenDuCaoZuoScreen',
  hasLabel: false,
  runningPicture: 'check',
};

const families = {
  base,
  second: {
    value: bareIfNumber,
    lan: 'thermostatVariant',
    modelAt: places.thermostat.model,
    firmwareAt: places.thermostat.firmware,
    hasKinds: true,
    isSensorFault: code => code === 1,
    delay: shortDelay,
    addressHasMinus: false,
    settingsPage: base.settingsPage,
    hasLabel: true,
    runningPicture: 'play',
  },
  level: {
    ...base,
    rules: levelRules,
    keepsAddress: true,
    countsShares: true,
    listsGetNumber: true,
    schedule: { route: 'FenDuanWenKongYeWeDingZhiScreen', title: { fixed: chinese('液位预约') } },
    settingsPage: 'SheBeiCaoZuoIndexWenDuCaoZuoYeWeiDingZhiScreen',
  },
} satisfies Record<string, Family>;

export class Thermostat extends Screen<DeviceParams> {
  protected override readonly toastPlace = 'top';
  readonly device = deviceOf(this);
  readonly line: ThermostatLine;
  readonly switches: Switches;
  readonly values: Values;
  readonly calibration: Calibration;
  readonly inching: ThermostatInching;
  readonly timers: Timers;
  readonly history: SqliteChartHistory;

  constructor(
    place: Place<DeviceParams>,
    readonly family: Family,
  ) {
    super(place);
    const line = (this.line = new ThermostatLine(this, this.device, family, {
      inching: (...setting) => this.inching.reported(...setting),
    }));
    this.switches = new Switches(this, line);
    this.values = new Values(this, line, family);
    this.calibration = new Calibration(line);
    this.inching = new ThermostatInching(this, line);
    this.timers = new Timers(this, this.device, line, family);
    this.history = new SqliteChartHistory(
      this,
      this.device,
      () => !family.rules?.sign && line.state.status?.unit === 'F',
    );
  }

  get label(): string | undefined {
    return this.family.hasLabel ? labelOf(this.device) : undefined;
  }

  get showsBus(): boolean {
    return classOf(this.device) === 'thermostatV2ClassId';
  }

  protected override open() {
    this.place.setParams({ navigateCaoZuoPress: () => this.gengDuoCaoZuo() });
    void this.history.chaXunShuJu();
    this.timers.open();
    this.line.open();
    if (this.family.countsShares) new DeviceBinding(this, this.device).open();
    this.listen('refWenDuParam', () => void this.history.chaXunShuJu());
  }

  protected override close() {
    emit('refSheBeiFenLei');
  }

  gengDuoCaoZuo(): void {
    this.place.navigate(this.family.settingsPage, this.line.settingsParams());
  }
}

export class IndexWenDu01 extends Thermostat {
  constructor(place: Place<DeviceParams>) {
    super(place, families.base);
  }
}

export class IndexWenDu02 extends Thermostat {
  constructor(place: Place<DeviceParams>) {
    super(place, families.second);
  }
}

export class IndexWenDuYeWeiDingZhi extends Thermostat {
  constructor(place: Place<DeviceParams>) {
    super(place, families.level);
  }
}
