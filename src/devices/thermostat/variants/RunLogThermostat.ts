/** The screen of a thermostat that logs when it was on, off or in alarm. */
import { Screen, observableState } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { reloadDeviceList } from '../../../shell/events';
import { deviceFromParams } from '../../kit/binding/deviceFromParams';
import type { LogRecord } from '../../kit/history/cloudLog';
import { formatLogTime } from '../../kit/history/samples';
import { StorageChartHistory } from '../../kit/history/StorageChartHistory';
import { parseNumber } from '../../kit/readings/parseNumber';
import type { DeviceParams } from '../../record';
import { Calibration } from '../controls/Calibration';
import { Fields, createValueFieldConfig } from '../controls/Fields';
import { Switches } from '../controls/Switches';
import { ThermostatInching } from '../controls/ThermostatInching';
import { Timers } from '../controls/Timers';
import { threeDigitDelay, type ValueName, Values } from '../controls/Values';
import { quoteUnlessNumber, type Dialect, ThermostatLink } from '../link/ThermostatLink';

const dialect: Dialect = {
  formatValue: quoteUnlessNumber,
  hasSpaceBeforeTime: true,
  lan: 'modeThermostat',
  modelPosition: 12,
  firmwarePosition: 11,
  mayLackModel: true,
  usesModelRules: true,
  ruleOverrides: { hasModes: false },
  isSensorFault: code => code !== 0,
};

/** The index is the value of `bt` in a log record. */
const runStates = ['off', 'on', 'alarm'] as const;

/** A time during which the state of the thermostat did not change. */
export interface Period {
  state: (typeof runStates)[number];
  /** The time of the log record. */
  time: string;
  minutes: number;
}

/** Parses a log record. Returns `undefined` if it has an unknown state. */
function parsePeriod({ __time__, bt, rl }: LogRecord): Period | undefined {
  const state = runStates[parseNumber(bt)];
  if (!state) return undefined;
  const unixTime = parseNumber(__time__);
  const time = Number.isFinite(unixTime) ? formatLogTime(unixTime) : '--';
  return { state, time, minutes: parseNumber(rl) };
}

export class RunLogThermostat extends Screen<DeviceParams> {
  protected override readonly toastPosition = 'top';
  readonly state = observableState({
    /** The periods of the last seven days, newest first. */
    ytlLog: [] as readonly Period[],
  });
  private hasShownError = false;
  readonly device = deviceFromParams(this);
  readonly link: ThermostatLink = new ThermostatLink(this, this.device, dialect, {
    onInchingReport: (mode, seconds) => this.inching.applyReport(mode, seconds),
  });
  readonly switches = new Switches(this, this.link);
  readonly values = new Values(this, this.link, { delay: threeDigitDelay });
  readonly fields = new Fields<ValueName>(this, name =>
    createValueFieldConfig(this.link, this.values, name, name === 'hysteresis' ? 'sending' : 'typing'),
  );
  readonly calibration = new Calibration(this.link);
  readonly inching = new ThermostatInching(this, this.link);
  readonly timers = new Timers(this, this.device, this.link, { passesChannelUnchanged: true });
  readonly history = new StorageChartHistory(this, this.device, {
    days: 7,
    colouredByState: true,
    onError: error => this.showError(error),
    onLoaded: () => void this.getYLTLog(),
  });

  protected override onOpen() {
    const { navigation, link } = this;
    this.setHeaderAction(() =>
      navigation.navigate('SheBeiCaoZuoIndexWenDu04CaoZuoScreen', link.createSettingsParams()),
    );
    void this.history.chaXunShuJu();
    this.timers.load();
    link.open();
  }

  protected override onClose() {
    reloadDeviceList();
  }

  /**
   * Shows only the first error. The chart and the periods load again whenever the user returns to the screen, which
   * would repeat the alert.
   */
  private showError(error: string) {
    if (!this.hasShownError) alert('', error);
    this.hasShownError = true;
  }

  /** Loads the periods from the topic "YLT" of the cloud log. Unlike the chart, they aren't stored on the phone. */
  private async getYLTLog() {
    const periods: Period[] = [];
    const isComplete = await this.history.readLogPages('YLT', this.history.startTime, records => {
      for (const record of records) {
        const period = parsePeriod(record);
        if (period) periods.push(period);
      }
    });
    // An incomplete result must not replace older periods, which would disappear.
    if (isComplete || !this.state.ytlLog.length) this.state.ytlLog = periods;
  }
}
