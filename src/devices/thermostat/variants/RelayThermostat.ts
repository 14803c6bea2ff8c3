/** The page of a thermostat with one relay that keeps a record of its runs. */
import { Screen, watched } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import { deviceOf } from '../../kit/binding/deviceOf';
import type { LogRecord } from '../../kit/history/cloudLog';
import { logTime } from '../../kit/history/samples';
import { StorageChartHistory } from '../../kit/history/StorageChartHistory';
import { numberOf } from '../../kit/readings/numberOf';
import type { DeviceParams } from '../../record';
import { Calibration } from '../controls/Calibration';
import { Fields, valueField } from '../controls/Fields';
import { Switches } from '../controls/Switches';
import { ThermostatInching } from '../controls/ThermostatInching';
import { Timers } from '../controls/Timers';
import { shortDelay, type ValueName, Values } from '../controls/Values';
import { bareIfNumber, type Dialect, ThermostatLine } from '../line/ThermostatLine';

const dialect: Dialect = {
  value: bareIfNumber,
  spaced: true,
  lan: 'modeThermostat',
  modelAt: 12,
  firmwareAt: 11,
  modelOrSwitch: true,
  hasKinds: true,
  rules: { hasModes: false },
  isSensorFault: code => code !== 0,
};

/** By the log's `bt`. */
const runStates = ['off', 'on', 'alarm'] as const;

export interface Period {
  state: (typeof runStates)[number];
  time: string;
  minutes: number;
}

function periodOf({ __time__: at, bt, rl }: LogRecord): Period | [] {
  const state = runStates[numberOf(bt)];
  const time = Number.isFinite(numberOf(at)) ? logTime(numberOf(at)) : '--';
  return state ? { state, time, minutes: numberOf(rl) } : [];
}

export class IndexWenDu04 extends Screen<DeviceParams> {
  protected override readonly toastPlace = 'top';
  /** The periods of the last days, newest first. */
  readonly state = watched({ ytlLog: [] as readonly Period[] });
  readonly device = deviceOf(this);
  readonly line: ThermostatLine = new ThermostatLine(this, this.device, dialect, {
    inching: (...setting) => this.inching.reported(...setting),
  });
  readonly switches = new Switches(this, this.line);
  readonly values = new Values(this, this.line, { delay: shortDelay });
  readonly fields = new Fields<ValueName>(this, name =>
    valueField(this.line, this.values, name, name === 'hysteresis' ? 'sending' : 'typing'),
  );
  readonly calibration = new Calibration(this.line);
  readonly inching = new ThermostatInching(this, this.line);
  readonly timers = new Timers(this, this.device, this.line, { listsGetNumber: true });
  readonly history = new StorageChartHistory(this, this.device, {
    days: 7,
    coloured: true,
    failed: error => alert('', error),
  });

  protected override open() {
    const { place, line } = this;
    this.fields.edit.open();
    place.setParams({
      navigateCaoZuoPress: () => place.navigate('SheBeiCaoZuoIndexWenDu04CaoZuoScreen', line.settingsParams()),
    });
    void this.history.chaXunShuJu().then(() => this.getYLTLog());
    this.timers.open();
    line.open();
  }

  protected override close() {
    emit('refSheBeiFenLei');
  }

  /** Nothing of it is kept, so a closed screen has no use for it. */
  private async getYLTLog() {
    if (!this.isOpen) return;
    const periods: Period[] = [];
    await this.history.readLog('YLT', this.history.startTime, records => periods.push(...records.flatMap(periodOf)));
    this.state.ytlLog = periods;
  }
}
