/** The screen of a regulator for temperature or humidity, or of one channel of a multi-channel controller. */
import { runInAction } from 'mobx';

import { Screen, observableState } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { emit, reloadDeviceList } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { asOptionalText } from '../../../shell/backEnd/records';
import { deviceFromParams } from '../../kit/binding/deviceFromParams';
import { Schedules } from '../../kit/schedules/Schedules';
import { Keypad } from '../../kit/entry/Keypad';
import { wifiUpgradeResultText } from '../../kit/firmware/firmware';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { toggleOptimistically, applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { BrokerAndLanLink } from '../../kit/link/BrokerAndLanLink';
import { wifiModuleMac } from '../../kit/link/commandTexts';
import { parseNumber } from '../../kit/readings/parseNumber';
import type { EntryCount } from '../../kit/readings/entryCounts';
import {
  createDeviceSettingsParams,
  createTimestampedReading,
  type TimestampedReading,
  type ThermostatSettingsParams,
} from '../../kit/settings/params';
import type { DeviceParams } from '../../record';
import { RegulatorCommands } from '../RegulatorCommands';
import { listDefinitions } from '../panel/listDefinitions';
import { Panel } from '../panel/Panel';
import { hasStartAndStop } from '../panel/valueDefinitions';
import { parseAlarms, type ListCounts, type ListName, parseRegulatorCounts, parseRegulatorStatus } from '../status';
import { RegulatorHistory } from './RegulatorHistory';
import { CalibrationOffset } from './CalibrationOffset';

export interface RegulatorParams extends DeviceParams {
  /** Whether the screen belongs to one channel of a multi-channel controller. */
  isDuoLu: boolean;
}

/** The numbers of entries that the screen shows until the device reports its own. */
const defaultCounts: ListCounts = {
  sequences: { current: 0, total: 10 },
  curves: { current: 0, total: 10 },
  intervals: { current: 0, total: 10 },
  actions: { current: 10, total: 20 },
  timers: { current: 0, total: 20 },
  loops: { current: 0, total: 20 },
};

/** The key is the name in `alarms`. The value is the method of the command that sets the switch. */
const alarmSwitchMethods = { shutdown: 'alaoff', lowOn: 'sw_ltp', highOn: 'sw_otp' };
export type AlarmSwitchName = keyof typeof alarmSwitchMethods;

export class Regulator extends Screen<RegulatorParams> {
  readonly device = deviceFromParams(this);
  readonly mac = this.device.macAddress;
  private readonly onlineTopic = `returnisonline${wifiModuleMac(this.mac)}`;
  readonly state = observableState({
    /** Whether the device is online. `undefined` until the broker reports it. */
    zaiXian: undefined as boolean | undefined,
    /** The firmware version of the Wi-Fi module. */
    guJianVersion: '',
  });
  /** Whether the device has reported its status since it was last offline. */
  private hasReportedStatus = false;
  readonly alarms = observableState(parseAlarms([]));
  /** The readings since the screen opened. The settings page gets them as a parameter, but doesn't use them yet. */
  private readonly daoChuData: TimestampedReading[] = [];

  readonly busy = new BusyOverlay(this);
  readonly keypad = new Keypad(this);
  private readonly schedules = new Schedules(this, this.device, { fenLu: 1 });
  private readonly link: BrokerAndLanLink = new BrokerAndLanLink(this, {
    macAddress: this.mac,
    lan: 'zdlk8',
    onLanReport: report => runInAction(() => void this.applyStatusReport(report)),
    refreshOn: ['refSheBeiZaiXian'],
    connectQjMqtt: () => this.connectQjMqtt(),
    needsData: () => !this.hasReportedStatus,
    reportHandlers: {
      [this.onlineTopic]: ({ isOnLine, version }) => {
        this.state.guJianVersion = asOptionalText(version) || this.state.guJianVersion;
        this.state.zaiXian = isOnLine === true;
        if (!isOnLine) this.hasReportedStatus = false;
      },
      [`PROWT${this.mac}`]: {
        tm_return: report => runInAction(() => this.onBrokerReport(report)),
        rAiTotal: ({ param }) => runInAction(() => this.panel.applyCounts(parseRegulatorCounts(param) ?? {})),
        rself: ({ param }) => {
          if (Array.isArray(param)) {
            const [inchingMode, holdTime]: unknown[] = param;
            this.panel.inching.applyReport(parseNumber(inchingMode), parseNumber(holdTime));
          }
          this.busy.hide();
        },
        upload: ({ param }) => {
          this.busy.hide();
          this.toast(wifiUpgradeResultText(param));
        },
      },
    },
  });
  private readonly commands = new RegulatorCommands(this.link, this.busy, this.mac);

  readonly panel: Panel = new Panel(this, {
    macAddress: this.mac,
    keypad: this.keypad,
    busy: this.busy,
    ranges: { delay: { min: 0, max: 9999, errorText: t('INDEXWENDU0109999之间') } },
    sendCommand: (method, value) => this.commands.wenDuSheBeiSet(method, value),
    sendProgramCommand: (method, value) => this.commands.commonArrayMessage(method, [value]),
    sendInchingCommand: (method, value) => this.commands.sendWithoutOverlay(method, value),
    getJiDianQiZiSuo: () => this.commands.sendWithoutOverlay('rself', '"0"'),
    // While `shutdown` is on, the regulator itself keeps its output off during any alarm.
    isStartBlockedByFault: ({ fault }) => fault !== 0 && this.alarms.shutdown !== 0,
    isHeatingOnly: () => hasStartAndStop(this.panel.status.thresholdKind),
    countdownRestarts: 'always',
    idleTimeText: '--:--:--',
    getListCount: list => this.getListCountOrShowError(list),
  });
  readonly offset = new CalibrationOffset(
    this,
    () => this.panel.status.unit,
    value => this.commands.wenDuSheBeiSet('fix', value),
  );
  readonly history = new RegulatorHistory(this, this.device, () => this.panel.status.unit);

  protected override onOpen() {
    this.panel.applyCounts(defaultCounts);
    this.setHeaderAction(() => this.gengDuoCaoZuo());
    this.history.danWeiQueRen();
    void this.schedules.getAllXunHuan();
    this.link.open();
    this.listen('refSheBeiXunHuan', () => void this.schedules.getAllXunHuan());
    this.listen('refWenDuParam', () => this.history.danWeiQueRen());
    // The user may have added or deleted entries in one of the lists.
    this.onFocusAgain(() => this.queryListCounts());
  }

  protected override onClose() {
    if (!this.params.isDuoLu) reloadDeviceList();
    emit('refDuoLuGaiLanParam');
  }

  /**
   * Subscribes to the topics of the device and queries its status. There is no query for the online state, because the
   * broker stores the last message about it and delivers it after the subscription.
   */
  private connectQjMqtt() {
    const { link, mac } = this;
    link.subscribe(this.onlineTopic, 0);
    for (const topicPrefix of ['PROWT', 'returnport', 'ClientProducerToServer']) link.subscribe(topicPrefix + mac, 0);
    this.commands.queryStatus();
    link.publish(`findport${mac}`, link.lan.formatFindPortQuery());
    this.queryListCounts();
  }

  private queryListCounts() {
    const text = `{"method":"rAiTotal","param":[1],"MAC":"${this.mac}","time":${DateUtils.getTimeStamp()}}`;
    this.link.publish(`APPWT${this.mac}`, text, 0);
  }

  /** Applies a report from the broker or the LAN. Returns whether it contained a status. */
  private applyStatusReport(report: Report): boolean {
    const { param } = report;
    if (!Array.isArray(param)) return false;
    this.hasReportedStatus = true;
    const status = parseRegulatorStatus(report);
    this.panel.applyStatus(status, param);
    applyReport(this.alarms, parseAlarms(param));
    this.daoChuData.push(createTimestampedReading(status.reading));
    return true;
  }

  /**
   * Applies a report from the broker. Unlike reports over the LAN, it also updates the dialogs and hides the overlay.
   */
  private onBrokerReport(report: Report) {
    if (!this.applyStatusReport(report)) return;
    const { inching, holdTime } = this.panel.status;
    this.panel.inching.applyReport(inching, holdTime);
    this.offset.applyReport(this.alarms.offset);
    this.busy.hide();
  }

  /**
   * Returns the `count` parameter for the screen of a list. The screens of programs get the number of actions, which
   * all programs share. If a screen needs the loop from the back end, and the loop hasn't been loaded yet, this shows a
   * toast and returns `undefined`.
   */
  private getListCountOrShowError(list: ListName): EntryCount | undefined {
    const needsLoopRecord = list === 'loops' || list === 'intervals';
    if (needsLoopRecord && !this.schedules.state.xunHuanBusinessId) {
      this.toast(t('SC100087'));
      return undefined;
    }
    const { isProgram } = listDefinitions[list];
    return this.panel.counts[isProgram ? 'actions' : list];
  }

  setPower(on: 0 | 1): void {
    setOptimistically(this, this.panel.status, 'power', on, () => this.commands.wenDuSheBeiSet('e_stop', on));
  }

  toggleAlarmSwitch(name: AlarmSwitchName): void {
    toggleOptimistically(this, this.alarms, name, newValue =>
      this.commands.wenDuSheBeiSet(alarmSwitchMethods[name], newValue),
    );
  }

  /** "More operations": opens the settings page. */
  gengDuoCaoZuo(): void {
    this.navigation.navigate('SheBeiCaoZuoIndexWenDuZDLK8CaoZuoScreen', {
      ...this.state,
      ...createDeviceSettingsParams(this.device),
      ...this.link.lanAddress,
      isShare: this.device.share,
      isDuoLu: this.params.isDuoLu ?? false,
      wenDuParam: this.panel.wenDuParam,
      daoChuData: [...this.daoChuData],
      // This device doesn't report its firmware version and model in its status.
      chanPinGuJianVersion: null,
      chanPinXingHao: null,
    } satisfies ThermostatSettingsParams);
  }
}
