/** The line to a thermostat: its status from the broker and from the LAN, and the commands that go to it. */
import { runInAction } from 'mobx';

import { type Screen, observableState } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { onlineTimeout, type LanFamily } from '../../../shell/links/LanLink';
import type { Report } from '../../../shell/links/report';
import { toWireNumber } from '../../kit/entry/numberText';
import { wifiUpgradeResult } from '../../kit/firmware/firmware';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { applyReport } from '../../kit/link/setOptimistically';
import { BrokerAndLanLink } from '../../kit/link/BrokerAndLanLink';
import { Loading } from './Loading';
import { statusPositions } from '../../kit/readings/statusPositions';
import { numberOf } from '../../kit/readings/numberOf';
import { isCode, textOf } from '../../kit/readings/readings';
import {
  deviceSettingsParams,
  timestampedReading,
  type TimestampedReading,
  type ThermostatSettingsParams,
} from '../../kit/settings/params';
import type { DeviceRecord } from '../../record';
import { addModelFlags, type ModelFlags, type ModelRules, rulesOf } from './models';
import { parseStatus, type ThermostatStatus, unitSignOf } from './status';

export const quoteValue = (value: string): string => JSON.stringify(value);
/** A sign or a point without a digit counts as empty. */
export const quoteUnlessNumber = (value: string): string =>
  toWireNumber(value) ?? quoteValue(value.replace(/^[-.]+$/, ''));

/** It comes where the status does and holds a list too. */
const isProgramReport = ({ method }: Report) => method === 'rTempList';

/** What the families' lines differ in. */
export interface Dialect {
  /** How a command writes its value. */
  formatValue: (text: string) => string;
  /** A blank stands before the time of a command. */
  hasSpaceBeforeTime?: true;
  lan: LanFamily;
  /** The settings page is not told where the device is on the LAN. */
  hidesLanAddress?: true;
  /** Only the broker's reports add a row to the export. */
  exportsBrokerReportsOnly?: true;
  /** Positions of the controller's model code and firmware. */
  modelAt: number;
  firmwareAt: number;
  /** A controller without a model has a switch in its place, and a limit in that of its firmware. */
  mayLackModel?: true;
  /** The code in the usual place of the model decides the ranges and labels. */
  usesModelRules: boolean;
  /** Hold whatever the model. */
  ruleOverrides?: Partial<ModelRules>;
  isSensorFault: (code: number) => boolean;
}

/** What other parts of the screen hear. */
export interface LineListeners {
  onInching?: (mode: unknown, seconds: unknown) => void;
  /** With this the line asks for the device's program whenever it is set up. */
  onProgram?: (param: unknown) => void;
  /** Beside a status. */
  needsData?: () => boolean;
}

export class ThermostatLink {
  readonly state = observableState({
    /** Nothing until the broker has told. */
    zaiXian: undefined as boolean | undefined,
    /** The Wi-Fi module's firmware. */
    guJianVersion: '',
    /** Nothing until the device has told. */
    status: undefined as ThermostatStatus | undefined,
    /** The reading of the last datagram, while the LAN is heard. */
    dangQianWenDu: undefined as number | undefined,
    /** The module could not read the controller on its bus. */
    tongXunYiChang: false,
    flags: {} as ModelFlags,
  });
  readonly busy: BusyOverlay;
  readonly loading: Loading;
  private readonly deviceLink: BrokerAndLanLink;
  private readonly mac: string;
  /** The last status as it came, and a row for each report: both are for the settings page. */
  private wenDuParam: readonly unknown[] = [];
  private readonly daoChuData: TimestampedReading[] = [];
  private cancelLanTimeout?: () => void;
  private cancelOffline?: () => void;
  /** Whether the device has told its status since it is there. */
  private hasReportedStatus = false;

  constructor(
    readonly screen: Screen,
    private readonly device: DeviceRecord,
    private readonly dialect: Dialect,
    private readonly listeners: LineListeners = {},
  ) {
    const mac = (this.mac = device.macAddress);
    this.busy = new BusyOverlay(screen);
    this.loading = new Loading(screen);
    this.deviceLink = new BrokerAndLanLink(screen, {
      macAddress: mac,
      lan: dialect.lan,
      onLanReport: status => this.applyLanReport(status),
      reconnectOn: ['refSheBeiZaiXian'],
      connectQjMqtt: () => this.connectQjMqtt(),
      needsData: () => !this.hasReportedStatus || Boolean(listeners.needsData?.()),
      reportHandlers: {
        [`returnisonline${mac}`]: ({ isOnLine, version }) => {
          this.state.guJianVersion = textOf(version) ?? '';
          this.cancelOffline?.();
          // A short absence takes no field away in which somebody is typing.
          if (isOnLine || !this.state.zaiXian) this.state.zaiXian = Boolean(isOnLine);
          else this.cancelOffline = screen.runAfter(1000, () => (this.state.zaiXian = false));
          if (isOnLine) return;
          this.hasReportedStatus = false;
          this.loading.finish();
        },
        [`PROWT${mac}`]: report => runInAction(() => this.applyBrokerReport(report)),
        [`ClientProducerToServer${mac}`]: {
          rself: ({ param }) => {
            if (Array.isArray(param)) listeners.onInching?.(param[0], param[1]);
            this.busy.hide();
          },
          upload: ({ param }) => {
            this.busy.hide();
            screen.toast(wifiUpgradeResult(param));
          },
        },
      },
    });
  }

  get reading(): number | undefined {
    return this.state.dangQianWenDu ?? this.state.status?.reading;
  }
  get hasSensorFault(): boolean {
    return this.state.status !== undefined && this.dialect.isSensorFault(this.state.status.sensor);
  }
  get rules(): ModelRules {
    return { ...rulesOf(this.state.flags), ...this.dialect.ruleOverrides };
  }
  get unitSign(): string {
    return this.dialect.ruleOverrides?.unitSign ?? unitSignOf(this.state.status);
  }

  open(): void {
    this.loading.start();
    this.deviceLink.open();
  }

  /** Nobody asks whether the device is online: the subscription brings what the broker has kept. */
  private connectQjMqtt() {
    const { deviceLink, mac } = this;
    for (const topicPrefix of ['returnisonline', 'PROWT', 'returnport', 'ClientProducerToServer'])
      deviceLink.subscribe(topicPrefix + mac, 0);
    this.publishCommand('find', quoteValue(''));
    deviceLink.publish(`findport${mac}`, deviceLink.lan.findText());
    if (this.listeners.onProgram)
      deviceLink.publish(`APPWT${mac}`, '{"method":"rTempList","param":0,"time":121212121}');
  }

  private publishCommand(method: string, param: string) {
    const space = this.dialect.hasSpaceBeforeTime ? ' ' : '';
    const text = `{"method":"${method}","param":${param},${space}"time":${DateUtils.getTimeStamp()}}`;
    this.deviceLink.publish(`APPWT${this.mac}`, text);
  }

  /** Asks for a fresh status, and raises no cover meanwhile. */
  find(): void {
    this.deviceLink.command(() => this.publishCommand('find', quoteValue('')));
  }

  /** The device's next status is the answer. */
  wenDuSheBeiSet(method: string, value: string): void {
    this.sendCommand(method, this.dialect.formatValue(value));
  }

  wenDuSheBeiSetArray(method: string, numbers: readonly (number | string)[]): void {
    this.sendCommand(method, `[${numbers.join(',')}]`);
  }

  private sendCommand(method: string, param: string) {
    this.busy.command(this.deviceLink, () => this.publishCommand(method, param));
  }

  /** To the Wi-Fi module itself, without a cover. */
  sendToModule(text: string): void {
    this.deviceLink.command(() => this.deviceLink.publish(`ServerProducerToClient${this.mac}`, text));
  }

  /** Gives the status, unless the report holds none. */
  private applyStatus({ ERR, param }: Report, isExported = true): ThermostatStatus | undefined {
    this.state.tongXunYiChang = !isCode(ERR, 0);
    if (!Array.isArray(param)) return undefined;
    this.wenDuParam = param;
    const status = parseStatus(param);
    applyReport((this.state.status ??= observableState(status)), status);
    if (isExported) this.daoChuData.push(timestampedReading(status.panel.reading));
    return status;
  }

  private applyBrokerReport(report: Report) {
    const { state, dialect } = this;
    if (isProgramReport(report)) {
      this.listeners.onProgram?.(report.param);
      return this.busy.hide();
    }
    const status = this.applyStatus(report);
    this.busy.hide();
    this.loading.finish();
    if (!this.deviceLink.lan.udpIsConnect) state.dangQianWenDu = undefined;
    if (!status) return;
    this.hasReportedStatus = true;
    const { model, firmware } = statusPositions.thermostat;
    if (dialect.usesModelRules)
      state.flags = addModelFlags(state.flags, this.wenDuParam[model], this.wenDuParam[firmware]);
  }

  private applyLanReport(report: Report) {
    if (isProgramReport(report)) return;
    const status = this.applyStatus(report, !this.dialect.exportsBrokerReportsOnly);
    if (!status) return;
    this.state.dangQianWenDu = status.reading;
    this.cancelLanTimeout?.();
    this.cancelLanTimeout = this.screen.timeout(onlineTimeout, () => (this.state.dangQianWenDu = undefined));
  }

  /** What the settings page is opened with. */
  settingsParams(): ThermostatSettingsParams {
    const { modelAt, firmwareAt, mayLackModel } = this.dialect;
    const hasModel = !mayLackModel || numberOf(this.wenDuParam[modelAt]) > 1;
    const codeOrNull = (value: unknown) => (hasModel && !isCode(value, 0) ? value : null);
    return {
      ...deviceSettingsParams(this.device),
      zaiXian: this.state.zaiXian,
      isShare: this.device.share,
      wenDuParam: [...this.wenDuParam],
      guJianVersion: this.state.guJianVersion,
      chanPinGuJianVersion: codeOrNull(this.wenDuParam[firmwareAt]),
      chanPinXingHao: codeOrNull(this.wenDuParam[modelAt]),
      firmwareAt,
      daoChuData: [...this.daoChuData],
      ...(!this.dialect.hidesLanAddress && this.deviceLink.lanAddress),
    };
  }
}
