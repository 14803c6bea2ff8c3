/** The page of a thermostat with one relay that keeps a record of its runs. */
import { Screen, observableState } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import { deviceOf } from '../../kit/binding/deviceOf';
import type { LogRecord } from '../../kit/history/cloudLog';
import { formatLogTime } from '../../kit/history/samples';
import { StorageChartHistory } from '../../kit/history/StorageChartHistory';
import { numberOf } from '../../kit/readings/numberOf';
import type { DeviceParams } from '../../record';
import { Calibration } from '../controls/Calibration';
import { Fields, valueField } from '../controls/Fields';
import { Switches } from '../controls/Switches';
import { ThermostatInching } from '../controls/ThermostatInching';
import { Timers } from '../controls/Timers';
import { threeDigitDelay, type ValueName, Values } from '../controls/Values';
import { quoteUnlessNumber, type Dialect, ThermostatLink } from '../link/ThermostatLink';

const dialect: Dialect = {
  formatValue: quoteUnlessNumber,
  hasSpaceBeforeTime: true,
  lan: 'modeThermostat',
  modelAt: 12,
  firmwareAt: 11,
  mayLackModel: true,
  usesModelRules: true,
  ruleOverrides: { hasModes: false },
  isSensorFault: code => code !== 0,
};

/** By the log's `bt`. */
const runStates = ['off', 'on', 'alarm'] as const;

export interface Period {
  state: (typeof runStates)[number];
  time: string;
  minutes: number;
}

function parsePeriod({ __time__: unixTime, bt, rl }: LogRecord): Period | [] {
  const state = runStates[numberOf(bt)];
  const time = Number.isFinite(numberOf(unixTime)) ? formatLogTime(numberOf(unixTime)) : '--';
  return state ? { state, time, minutes: numberOf(rl) } : [];
}

export class RelayThermostat extends Screen<DeviceParams> {
  protected override readonly toastPlace = 'top';
  /** The periods of the last days, newest first. */
  readonly state = observableState({ ytlLog: [] as readonly Period[] });
  readonly device = deviceOf(this);
  readonly link: ThermostatLink = new ThermostatLink(this, this.device, dialect, {
    onInching: (...setting) => this.inching.applyReport(...setting),
  });
  readonly switches = new Switches(this, this.link);
  readonly values = new Values(this, this.link, { delay: threeDigitDelay });
  readonly fields = new Fields<ValueName>(this, name =>
    valueField(this.link, this.values, name, name === 'hysteresis' ? 'sending' : 'typing'),
  );
  readonly calibration = new Calibration(this.link);
  readonly inching = new ThermostatInching(this, this.link);
  readonly timers = new Timers(this, this.device, this.link, { listsGetChannelAsIs: true });
  readonly history = new StorageChartHistory(this, this.device, {
    days: 7,
    colouredByState: true,
    onError: error => alert('', error),
  });

  protected override onOpen() {
    const { navigation, link } = this;
    this.fields.edit.open();
    navigation.setParams({
      navigateCaoZuoPress: () => navigation.navigate('SheBeiCaoZuoIndexWenDu04CaoZuoScreen', link.settingsParams()),
    });
    void this.history.chaXunShuJu().then(() => this.getYLTLog());
    this.timers.open();
    link.open();
  }

  protected override onClose() {
    emit('refSheBeiFenLei');
  }

  /** Nothing of it is kept, so a closed screen has no use for it. */
  private async getYLTLog() {
    if (!this.isOpen) return;
    const periods: Period[] = [];
    await this.history.readLog('YLT', this.history.startTime, records => periods.push(...records.flatMap(parsePeriod)));
    this.state.ytlLog = periods;
  }
}
