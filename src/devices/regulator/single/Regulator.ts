/** The page of one regulator of temperature or humidity: a device of the model series, or a channel of a controller. */
import { runInAction } from 'mobx';

import { Screen, observableState } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { asOptionalText } from '../../../shell/backEnd/records';
import { deviceOf } from '../../kit/binding/deviceOf';
import { Schedules } from '../../kit/schedules/Schedules';
import { Keypad } from '../../kit/entry/Keypad';
import { wifiUpgradeResult } from '../../kit/firmware/firmware';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { toggleOptimistically, applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { BrokerAndLanLink } from '../../kit/link/BrokerAndLanLink';
import { wifiModuleMac } from '../../kit/link/commandTexts';
import { numberOf } from '../../kit/readings/numberOf';
import type { Count } from '../../kit/readings/counts';
import { itemAt } from '../../kit/readings/readings';
import {
  deviceSettingsParams,
  timestampedReading,
  type TimestampedReading,
  type ThermostatSettingsParams,
} from '../../kit/settings/params';
import type { DeviceParams } from '../../record';
import { Commands } from '../Commands';
import { lists } from '../panel/lists';
import { Panel } from '../panel/Panel';
import { hasStartAndStop } from '../panel/values';
import { parseAlarms, type Counts, type ListName, parseRegulatorCounts, parseRegulatorStatus } from '../status';
import { History } from './History';
import { Offset } from './Offset';

export interface RegulatorParams extends DeviceParams {
  /** The record is that of a channel. */
  isDuoLu: boolean;
}

/** Until the device has counted. */
const defaultCounts: Counts = {
  sequences: { current: 0, total: 10 },
  curves: { current: 0, total: 10 },
  intervals: { current: 0, total: 10 },
  actions: { current: 10, total: 20 },
  timers: { current: 0, total: 20 },
  loops: { current: 0, total: 20 },
};

const alarmSwitches = { shutdown: 'alaoff', lowOn: 'sw_ltp', highOn: 'sw_otp' };
export type AlarmSwitch = keyof typeof alarmSwitches;

export class Regulator extends Screen<RegulatorParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  private readonly onlineTopic = `returnisonline${wifiModuleMac(this.mac)}`;
  readonly state = observableState({ zaiXian: undefined as boolean | undefined, guJianVersion: '' });
  readonly alarms = observableState(parseAlarms([]));
  /** A row for each report, for the settings page. */
  private readonly daoChuData: TimestampedReading[] = [];

  readonly busy = new BusyOverlay(this);
  readonly keypad = new Keypad(this);
  private readonly schedules = new Schedules(this, this.device, { fenLu: 1 });
  private readonly link: BrokerAndLanLink = new BrokerAndLanLink(this, {
    macAddress: this.mac,
    lan: 'zdlk8',
    onLanReport: report => runInAction(() => void this.applyReport(report)),
    reconnectOn: ['refSheBeiZaiXian'],
    connectQjMqtt: () => this.connectQjMqtt(),
    needsData: () => !this.panel.state.hasReported,
    reportHandlers: {
      [this.onlineTopic]: ({ isOnLine, version }) => {
        this.state.guJianVersion = asOptionalText(version) ?? '';
        this.state.zaiXian = isOnLine === true;
      },
      [`PROWT${this.mac}`]: {
        tm_return: report => runInAction(() => this.onBrokerReport(report)),
        rAiTotal: ({ param }) => runInAction(() => this.panel.applyCounts(parseRegulatorCounts(param) ?? {})),
        rself: ({ param }) => {
          if (Array.isArray(param))
            this.panel.inching.applyReport(numberOf(itemAt(param, 0)), numberOf(itemAt(param, 1)));
          this.busy.hide();
        },
        upload: ({ param }) => {
          this.busy.hide();
          this.toast(wifiUpgradeResult(param));
        },
      },
    },
  });
  private readonly commands = new Commands(this.link, this.busy, this.mac);

  readonly panel: Panel = new Panel(this, {
    macAddress: this.mac,
    keypad: this.keypad,
    ranges: { delay: { min: 0, max: 9999, errorText: t('INDEXWENDU0109999之间') } },
    sendCommand: (method, value) => this.commands.wenDuSheBeiSet(method, value),
    controlRun: (method, value) => this.commands.commonArrayMessage(method, [value]),
    sendInchingCommand: (method, value) => this.commands.sendWithoutOverlay(method, value),
    getJiDianQiZiSuo: () => this.commands.sendWithoutOverlay('rself', '"0"'),
    isRelayBlockedByFault: () => this.alarms.shutdown !== 0,
    isHeatingOnly: () => hasStartAndStop(this.panel.status.kind),
    countdownRestarts: 'always',
    idleTimeText: '--:--:--',
    getListCount: list => this.getListCount(list),
  });
  readonly offset = new Offset(this, value => this.commands.wenDuSheBeiSet('fix', value));
  readonly history = new History(this, this.device, () => this.panel.status.unit);

  protected override onOpen() {
    this.panel.applyCounts(defaultCounts);
    this.navigation.setParams({ navigateCaoZuoPress: () => this.gengDuoCaoZuo() });
    this.history.danWeiQueRen();
    void this.schedules.getAllXunHuan();
    this.link.open();
    this.listen('refSheBeiXunHuan', () => void this.schedules.getAllXunHuan());
    this.listen('refWenDuParam', () => this.history.danWeiQueRen());
    // A list above may have gained or lost an entry.
    this.onFocusAgain(() => this.requestCounts());
  }

  protected override onClose() {
    if (!this.params.isDuoLu) emit('refSheBeiFenLei');
    emit('refDuoLuGaiLanParam');
  }

  /** Nobody asks whether the device is online: the subscription brings what the broker has kept. */
  private connectQjMqtt() {
    const { link, mac } = this;
    link.subscribe(this.onlineTopic, 0);
    for (const topicPrefix of ['PROWT', 'returnport', 'ClientProducerToServer']) link.subscribe(topicPrefix + mac, 0);
    this.commands.find();
    link.publish(`findport${mac}`, link.lan.findText());
    this.requestCounts();
  }

  private requestCounts() {
    const text = `{"method":"rAiTotal","param":[1],"MAC":"${this.mac}","time":${DateUtils.getTimeStamp()}}`;
    this.link.publish(`APPWT${this.mac}`, text, 0);
  }

  /** What a push and a datagram have in common. Tells whether the report held a status. */
  private applyReport(report: Report): boolean {
    const { param } = report;
    if (!Array.isArray(param)) return false;
    const status = parseRegulatorStatus(report);
    this.panel.applyStatus(status, param);
    applyReport(this.alarms, parseAlarms(param));
    this.daoChuData.push(timestampedReading(status.reading));
    return true;
  }

  private onBrokerReport(report: Report) {
    if (!this.applyReport(report)) return;
    const { inching, keepTime } = this.panel.status;
    this.panel.inching.applyReport(inching, keepTime);
    this.offset.applyReport(this.alarms.offset);
    this.busy.hide();
  }

  /** The lists of programs count the actions, which all programs share. */
  private getListCount(list: ListName): Count | undefined {
    const needsLoopRecord = list === 'loops' || list === 'intervals';
    if (needsLoopRecord && !this.schedules.state.xunHuanBusinessId) return void this.toast(t('SC100087'));
    return this.panel.counts[lists[list].isProgram ? 'actions' : list];
  }

  setPower(on: 0 | 1): void {
    setOptimistically(this, this.panel.status, 'power', on, () => this.commands.wenDuSheBeiSet('e_stop', on));
  }

  toggleAlarmSwitch(name: AlarmSwitch): void {
    toggleOptimistically(this, this.alarms, name, newValue =>
      this.commands.wenDuSheBeiSet(alarmSwitches[name], newValue),
    );
  }

  gengDuoCaoZuo(): void {
    this.navigation.navigate('SheBeiCaoZuoIndexWenDuZDLK8CaoZuoScreen', {
      ...this.state,
      ...deviceSettingsParams(this.device),
      ...this.link.lanAddress,
      isShare: this.device.share,
      isDuoLu: this.params.isDuoLu ?? false,
      wenDuParam: this.panel.wenDuParam,
      daoChuData: [...this.daoChuData],
      // The status names neither.
      chanPinGuJianVersion: null,
      chanPinXingHao: null,
    } satisfies ThermostatSettingsParams);
  }
}
