/**
 * Connects a screen to a thermostat. It receives reports over the broker and the LAN, and sends commands over the
 * broker.
 */
import { runInAction } from 'mobx';

import { type Screen, observableState } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import type { TextKey } from '../../../shell/i18n';
import { onlineTimeout, type LanFamily } from '../../../shell/links/LanLink';
import type { Report } from '../../../shell/links/report';
import { formatNumberForCommand } from '../../kit/entry/numberText';
import { wifiUpgradeResultText } from '../../kit/firmware/firmware';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { applyReport } from '../../kit/link/setOptimistically';
import { BrokerAndLanLink } from '../../kit/link/BrokerAndLanLink';
import { Loading } from './Loading';
import { statusPositions } from '../../kit/readings/statusPositions';
import { parseNumber } from '../../kit/readings/parseNumber';
import { equalsCode, isNonZero, parseShortText } from '../../kit/readings/readings';
import {
  createDeviceSettingsParams,
  createTimestampedReading,
  type TimestampedReading,
  type ThermostatSettingsParams,
} from '../../kit/settings/params';
import { findDeviceClass, type DeviceRecord } from '../../record';
import { addModelFlags, type ModelFlags, type ModelRules, getModelRules } from './models';
import { parseStatus, type ThermostatStatus, getUnitSign } from './status';

export const quoteValue = (value: string): string => JSON.stringify(value);
/** Returns a number without quotes, and any other text with quotes. */
export const quoteUnlessNumber = (value: string): string => formatNumberForCommand(value) ?? quoteValue(value);

/**
 * Whether a report contains the temperature program instead of the status. Both arrive on the same topic, and `param`
 * is an array in both.
 */
const isProgramReport = ({ method }: Report) => method === 'rTempList';

/** How the messages of a thermostat family differ from those of the other families. */
export interface Dialect {
  /** Formats the value of a command. Some families need quotes around numbers. */
  formatValue: (text: string) => string;
  /** Whether commands have a space before the field "time". */
  hasSpaceBeforeTime?: true;
  lan: LanFamily;
  /** Whether the settings page doesn't get the device's LAN address. */
  hidesLanAddress?: true;
  /** Whether the data export leaves out the readings that arrive over the LAN. */
  exportsBrokerReportsOnly?: true;
  /** The positions of the controller's model code and firmware code in the status array. */
  modelPosition: number;
  firmwarePosition: number;
  /**
   * Set if some controllers of the family report no model and no firmware. Their status has other values at these
   * positions: `modelPosition` shows whether the low alarm is on (0 or 1), and `firmwarePosition` has the limit of the
   * high alarm.
   */
  mayLackModel?: true;
  /**
   * Whether the ranges and labels depend on the model code. For this, the code is always read from
   * `statusPositions.thermostat.model`, not from `modelPosition`.
   */
  usesModelRules: boolean;
  /** Ranges and labels that are the same for all models of the family. */
  ruleOverrides?: Partial<ModelRules>;
  /** Labels for all models except those that have a start and a stop temperature. */
  setPointTitles?: Pick<ModelRules, 'setPointTitle' | 'hysteresisTitle'>;
  /** Whether a code in the status means that the sensor is faulty. */
  isSensorFault: (code: number) => boolean;
}

/** Handlers for data that only some of the screens use. */
export interface LinkListeners {
  /** Runs when the device reports its inching setting. */
  onInchingReport?: (mode: unknown, seconds: unknown) => void;
  /** Runs when the device reports its temperature program. The link only queries the program if there is a handler. */
  onProgramReport?: (param: unknown) => void;
  /**
   * Whether the screen is still waiting for data other than the status. The link then repeats its queries when the
   * device comes online.
   */
  needsData?: () => boolean;
}

export class ThermostatLink {
  readonly state = observableState({
    /** Whether the device is online. `undefined` until the broker reports it. */
    zaiXian: undefined as boolean | undefined,
    /** The firmware version of the Wi-Fi module. */
    guJianVersion: '',
    /** The last reported status. `undefined` until the first report. */
    status: undefined as ThermostatStatus | undefined,
    /** The present temperature, as reported over the LAN. `undefined` while the device sends no datagrams. */
    dangQianWenDu: undefined as number | undefined,
    /**
     * Whether to show a communication error. Each report sets it to `true`, unless it says that the Wi-Fi module reaches
     * the controller on its bus. A change of the bus address resets it to `false`, because the old address may have been
     * the reason.
     */
    tongXunYiChang: false,
    /** Whether the last report says that the Wi-Fi module can't reach the controller. Its values are then outdated. */
    isStatusOutdated: false,
    /** What is known about the model of the controller. */
    flags: {} as ModelFlags,
  });
  readonly busy: BusyOverlay;
  readonly loading: Loading;
  private readonly link: BrokerAndLanLink;
  private readonly mac: string;
  /** The last reported status array, for the settings page. */
  private wenDuParam: readonly unknown[] = [];
  /** "Export data": the readings that the settings page can export. */
  private readonly daoChuData: TimestampedReading[] = [];
  private cancelLanTimeout?: () => void;
  /** Whether the device has reported its status since it was last offline. */
  private hasReportedStatus = false;

  constructor(
    readonly screen: Screen,
    private readonly device: DeviceRecord,
    private readonly dialect: Dialect,
    private readonly listeners: LinkListeners = {},
  ) {
    const mac = device.macAddress;
    this.mac = mac;
    this.busy = new BusyOverlay(screen);
    this.loading = new Loading(screen);
    this.link = new BrokerAndLanLink(screen, {
      macAddress: mac,
      lan: dialect.lan,
      onLanReport: status => this.applyLanReport(status),
      refreshOn: ['refSheBeiZaiXian'],
      connectQjMqtt: () => this.connectQjMqtt(),
      needsData: () => !this.hasReportedStatus || Boolean(listeners.needsData?.()),
      reportHandlers: {
        [`returnisonline${mac}`]: report => this.applyOnlineReport(report),
        [`PROWT${mac}`]: report => runInAction(() => this.applyBrokerReport(report)),
        [`ClientProducerToServer${mac}`]: {
          rself: ({ param }) => {
            if (Array.isArray(param)) {
              const [mode, seconds]: unknown[] = param;
              listeners.onInchingReport?.(mode, seconds);
            }
            this.busy.hide();
          },
          upload: ({ param }) => {
            this.busy.hide();
            screen.toast(wifiUpgradeResultText(param));
          },
        },
      },
    });
  }

  /** The present reading. Datagrams take precedence over reports from the broker. */
  get reading(): number | undefined {
    return this.state.dangQianWenDu ?? this.state.status?.reading;
  }
  get hasSensorFault(): boolean {
    return this.state.status !== undefined && this.dialect.isSensorFault(this.state.status.sensor);
  }
  /** Whether the user can set the baud rate and the bus address. */
  get hasBusSettings(): boolean {
    return findDeviceClass(this.device) === 'thermostatV2ClassId';
  }
  /** The text that is shown instead of the reading if the reading is outdated or the sensor is faulty. */
  get readingFault(): TextKey | undefined {
    const { isStatusOutdated } = this.state;
    // This text asks the user to check the bus settings.
    if (isStatusOutdated && this.hasBusSettings) return 'INDEXWENDU01通讯错误';
    return isStatusOutdated || this.hasSensorFault ? 'INDEXWENDU01传感器异常' : undefined;
  }
  get rules(): ModelRules {
    const { flags } = this.state;
    const { setPointTitles, ruleOverrides } = this.dialect;
    // Models with a start and a stop temperature have titles of their own.
    const titles = flags.isNewVersion ? undefined : setPointTitles;
    return { ...getModelRules(flags), ...titles, ...ruleOverrides };
  }
  get unitSign(): string {
    return this.dialect.ruleOverrides?.unitSign ?? getUnitSign(this.state.status);
  }

  open(): void {
    this.loading.start();
    this.link.open();
  }

  /**
   * Subscribes to the topics of the device and queries its status. There is no query for the online state, because the
   * broker stores the last message about it and delivers it after the subscription.
   */
  private connectQjMqtt() {
    const { link, mac } = this;
    for (const topicPrefix of ['returnisonline', 'PROWT', 'returnport', 'ClientProducerToServer'])
      link.subscribe(topicPrefix + mac, 0);
    this.publishCommand('find', quoteValue(''));
    link.publish(`findport${mac}`, link.lan.formatFindPortQuery());
    // Unlike in other commands, the time in this query is always the same.
    if (this.listeners.onProgramReport)
      link.publish(`APPWT${mac}`, '{"method":"rTempList","param":0,"time":121212121}');
  }

  private publishCommand(method: string, param: string) {
    const space = this.dialect.hasSpaceBeforeTime ? ' ' : '';
    const text = `{"method":"${method}","param":${param},${space}"time":${DateUtils.getTimeStamp()}}`;
    this.link.publish(`APPWT${this.mac}`, text);
  }

  /** Queries the status without showing the overlay. */
  queryStatus(): void {
    this.link.sendWhenConnected(() => this.publishCommand('find', quoteValue('')));
  }

  /** Changes a setting of the thermostat. The overlay is shown until the next report. */
  wenDuSheBeiSet(method: string, value: string): void {
    this.sendCommand(method, this.dialect.formatValue(value));
  }

  /** Like `wenDuSheBeiSet`, for a setting that consists of several numbers. */
  wenDuSheBeiSetArray(method: string, numbers: readonly (number | string)[]): void {
    this.sendCommand(method, `[${numbers.join(',')}]`);
  }

  private sendCommand(method: string, param: string) {
    this.busy.showThenSend(this.link, () => this.publishCommand(method, param));
  }

  /** Sends a command to the Wi-Fi module instead of the thermostat behind it. Shows no overlay. */
  sendToModule(text: string): void {
    this.link.sendWhenConnected(() => this.link.publish(`ServerProducerToClient${this.mac}`, text));
  }

  private applyOnlineReport({ isOnLine, version }: Report) {
    this.state.guJianVersion = parseShortText(version) || this.state.guJianVersion;
    this.state.zaiXian = Boolean(isOnLine);
    if (isOnLine) return;
    this.hasReportedStatus = false;
    // The screen now says that the device is offline, instead of waiting for its status.
    this.loading.finish();
  }

  /** Updates the state from a report. Returns the status, or `undefined` if the report contains none. */
  private applyStatus({ ERR, param }: Report): ThermostatStatus | undefined {
    this.state.tongXunYiChang = !equalsCode(ERR, 0);
    this.state.isStatusOutdated = isNonZero(ERR);
    if (!Array.isArray(param)) return undefined;
    this.wenDuParam = param;
    const status = parseStatus(param);
    this.state.status ??= observableState(status);
    applyReport(this.state.status, status);
    return status;
  }

  private addToExport(status: ThermostatStatus) {
    this.daoChuData.push(createTimestampedReading(status.panel.reading));
  }

  private applyBrokerReport(report: Report) {
    const { state, dialect } = this;
    if (isProgramReport(report)) {
      this.listeners.onProgramReport?.(report.param);
      return this.busy.hide();
    }
    const status = this.applyStatus(report);
    if (status) this.addToExport(status);
    this.busy.hide();
    this.loading.finish();
    // Without the LAN, this report has the newest reading.
    if (!this.link.lan.udpIsConnect) state.dangQianWenDu = undefined;
    if (!status) return;
    this.hasReportedStatus = true;
    if (!dialect.usesModelRules) return;
    const positions = statusPositions.thermostat;
    state.flags = addModelFlags(state.flags, this.wenDuParam[positions.model], this.wenDuParam[positions.firmware]);
  }

  private applyLanReport(report: Report) {
    if (isProgramReport(report)) return;
    const status = this.applyStatus(report);
    if (!status) return;
    if (!this.dialect.exportsBrokerReportsOnly) this.addToExport(status);
    this.state.dangQianWenDu = status.reading;
    this.cancelLanTimeout?.();
    // If no further datagram arrives, show the reading from the broker again.
    this.cancelLanTimeout = this.screen.startTimeout(onlineTimeout, () => (this.state.dangQianWenDu = undefined));
  }

  /** The route parameters for the settings page. */
  createSettingsParams(): ThermostatSettingsParams {
    const { modelPosition, firmwarePosition, mayLackModel, hidesLanAddress } = this.dialect;
    const model = this.wenDuParam[modelPosition];
    const firmware = this.wenDuParam[firmwarePosition];
    // Without a model code, this position has the state of the low alarm, 0 or 1.
    const reportsModel = !mayLackModel || parseNumber(model) > 1;
    const codeOrNull = (code: unknown) => (reportsModel && !equalsCode(code, 0) ? code : null);
    return {
      ...createDeviceSettingsParams(this.device),
      zaiXian: this.state.zaiXian,
      isShare: this.device.share,
      wenDuParam: [...this.wenDuParam],
      guJianVersion: this.state.guJianVersion,
      chanPinGuJianVersion: codeOrNull(firmware),
      chanPinXingHao: codeOrNull(model),
      firmwarePosition,
      daoChuData: [...this.daoChuData],
      ...(hidesLanAddress ? undefined : this.link.lanAddress),
    };
  }
}
