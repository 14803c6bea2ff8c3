/** The page of a thermostat with one relay, in its two families. */
import { type Place, Screen } from '../../navigation/Screen';
import { emit } from '../../shell/events';
import { settings } from '../../shell/settings';
import type { PictureName } from '../../widgets/Picture';
import { SqliteChartHistory } from '../kit/history/SqliteChartHistory';
import { classOf, type DeviceParams } from '../record';
import { Calibration } from './controls/Calibration';
import { Switches } from './controls/Switches';
import { ThermostatInching } from './controls/ThermostatInching';
import { Timers } from './controls/Timers';
import { type ValueLimits, Values } from './controls/Values';
import { bareIfNumber, type Dialect, quoted, ThermostatLine } from './line/ThermostatLine';

export interface Family extends Dialect, ValueLimits {
  /** One product has a label of its own above the chart. */
  hasLabel: boolean;
  /** The emergency stop while it is released. */
  runningPicture: PictureName;
}

const families = {
  base: {
    value: quoted,
    lan: 'thermostat',
    modelAt: 20,
    firmwareAt: 21,
    hasKinds: false,
    isSensorFault: code => code !== 0,
    delay: { range: [0, 9999, 'INDEXWENDU0109999之间'], digits: 4 },
    addressHasMinus: true,
    hasLabel: false,
    runningPicture: 'check',
  },
  second: {
    value: bareIfNumber,
    lan: 'thermostatVariant',
    modelAt: 24,
    firmwareAt: 25,
    hasKinds: true,
    isSensorFault: code => code === 1,
    delay: { range: [0, 999, 'INDEXWENDU010999之间'], digits: 3 },
    addressHasMinus: false,
    hasLabel: true,
    runningPicture: 'play',
  },
} satisfies Record<string, Family>;

export class Thermostat extends Screen<DeviceParams> {
  protected override readonly toastPlace = 'top';
  readonly device = this.params.shebeiValue!;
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
      status: ({ offset }) => this.calibration.reported(offset),
      inching: param => this.inching.reported(param),
    }));
    this.switches = new Switches(this, line);
    this.values = new Values(this, line, family);
    this.calibration = new Calibration(line);
    this.inching = new ThermostatInching(line);
    this.timers = new Timers(this, this.device, line);
    this.history = new SqliteChartHistory(this, this.device, () => line.state.status?.unit === 'F');
  }

  get label(): string | undefined {
    const isThatProduct = this.device.productBusinessId === settings.products.customLabelProductId;
    return this.family.hasLabel && isThatProduct ? settings.customProductLabel : undefined;
  }

  get showsBus(): boolean {
    return classOf(this.device) === 'thermostatV2ClassId';
  }

  protected override open() {
    this.place.setParams({ navigateCaoZuoPress: () => this.gengDuoCaoZuo() });
    void this.history.chaXunShuJu();
    this.timers.open();
    this.line.open();
    this.listen('refWenDuParam', () => void this.history.chaXunShuJu());
  }

  protected override close() {
    emit('refSheBeiFenLei');
  }

  gengDuoCaoZuo(): void {
    this.place.navigate('SheBeiCaoZuoIndexWenDuCaoZuoScreen', this.line.settingsParams());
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
