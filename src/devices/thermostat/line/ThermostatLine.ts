/** The line to a thermostat: its status from the broker and from the LAN, and the commands that go to it. */
import { runInAction } from 'mobx';

import { type Screen, watched } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { believedFor, type LanFamily } from '../../../shell/links/lanLink';
import type { Report } from '../../../shell/links/report';
import { onWire } from '../../kit/entry/typed';
import { wifiUpgradeResult } from '../../kit/firmware/firmware';
import { Busy } from '../../kit/line/Busy';
import { takeIn } from '../../kit/line/turn';
import { TwoWayLink } from '../../kit/line/TwoWayLink';
import { Loading } from './Loading';
import { places } from '../../kit/readings/places';
import { numberOf } from '../../kit/readings/numberOf';
import { is, textOf } from '../../kit/readings/readings';
import { aboutDevice, liveRow, type LiveRow, type ThermostatSettingsParams } from '../../kit/settings/params';
import type { DeviceRecord } from '../../record';
import { flagsAfter, type ModelFlags, type ModelRules, rulesOf } from './models';
import { statusOf, type ThermostatStatus, unitSignOf } from './status';

export const quoted = (value: string): string => JSON.stringify(value);
/** A sign or a point without a digit counts as empty. */
export const bareIfNumber = (value: string): string => onWire(value) ?? quoted(value.replace(/^[-.]+$/, ''));

/** It comes where the status does and holds a list too. */
const isProgram = ({ method }: Report) => method === 'rTempList';

/** What the families' lines differ in. */
export interface Dialect {
  /** How a command writes its value. */
  value: (text: string) => string;
  /** A blank stands before the time of a command. */
  spaced?: true;
  lan: LanFamily;
  /** The settings page is not told where the device is on the LAN. */
  keepsAddress?: true;
  /** Only the broker's reports add a row to the export. */
  skipsDatagrams?: true;
  /** Positions of the controller's model code and firmware. */
  modelAt: number;
  firmwareAt: number;
  /** A controller without a model has a switch in its place, and a limit in that of its firmware. */
  modelOrSwitch?: true;
  /** The code in the usual place of the model decides the ranges and labels. */
  hasKinds: boolean;
  /** Hold whatever the model. */
  rules?: Partial<ModelRules>;
  isSensorFault: (code: number) => boolean;
}

/** What other parts of the screen hear. */
export interface LineListeners {
  inching?: (mode: unknown, seconds: unknown) => void;
  /** With this the line asks for the device's program whenever it is set up. */
  program?: (param: unknown) => void;
  /** Beside a status. */
  lacks?: () => boolean;
}

export class ThermostatLine {
  readonly state = watched({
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
  readonly busy: Busy;
  readonly loading: Loading;
  private readonly link: TwoWayLink;
  private readonly mac: string;
  /** The last status as it came, and a row for each report: both are for the settings page. */
  private wenDuParam: readonly unknown[] = [];
  private readonly daoChuData: LiveRow[] = [];
  private stopBelieving?: () => void;
  private stopLeaving?: () => void;
  /** Whether the device has told its status since it is there. */
  private isTold = false;

  constructor(
    readonly screen: Screen,
    private readonly device: DeviceRecord,
    private readonly dialect: Dialect,
    private readonly listeners: LineListeners = {},
  ) {
    const mac = (this.mac = device.macAddress);
    this.busy = new Busy(screen);
    this.loading = new Loading(screen);
    this.link = new TwoWayLink(screen, {
      macAddress: mac,
      lan: dialect.lan,
      overLan: status => this.datagram(status),
      renewOn: ['refSheBeiZaiXian'],
      connectQjMqtt: () => this.connectQjMqtt(),
      lacks: () => !this.isTold || Boolean(listeners.lacks?.()),
      reports: {
        [`returnisonline${mac}`]: ({ isOnLine, version }) => {
          this.state.guJianVersion = textOf(version) ?? '';
          this.stopLeaving?.();
          // A short absence takes no field away in which somebody is typing.
          if (isOnLine || !this.state.zaiXian) this.state.zaiXian = Boolean(isOnLine);
          else this.stopLeaving = screen.later(1000, () => (this.state.zaiXian = false));
          if (isOnLine) return;
          this.isTold = false;
          this.loading.done();
        },
        [`PROWT${mac}`]: report => runInAction(() => this.reported(report)),
        [`ClientProducerToServer${mac}`]: {
          rself: ({ param }) => {
            if (Array.isArray(param)) listeners.inching?.(param[0], param[1]);
            this.busy.answered();
          },
          upload: ({ param }) => {
            this.busy.answered();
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
    return { ...rulesOf(this.state.flags), ...this.dialect.rules };
  }
  get sign(): string {
    return this.dialect.rules?.sign ?? unitSignOf(this.state.status);
  }

  open(): void {
    this.loading.open();
    this.link.open();
  }

  /** Nobody asks whether the device is online: the subscription brings what the broker has kept. */
  private connectQjMqtt() {
    const { link, mac } = this;
    for (const verb of ['returnisonline', 'PROWT', 'returnport', 'ClientProducerToServer'])
      link.subscribe(verb + mac, 0);
    this.write('find', quoted(''));
    link.publish(`findport${mac}`, link.lan.findText());
    if (this.listeners.program) link.publish(`APPWT${mac}`, '{"method":"rTempList","param":0,"time":121212121}');
  }

  private write(method: string, param: string) {
    const blank = this.dialect.spaced ? ' ' : '';
    const text = `{"method":"${method}","param":${param},${blank}"time":${DateUtils.getTimeStamp()}}`;
    this.link.publish(`APPWT${this.mac}`, text);
  }

  /** Asks for a fresh status, and raises no cover meanwhile. */
  find(): void {
    this.link.command(() => this.write('find', quoted('')));
  }

  /** The device's next status is the answer. */
  wenDuSheBeiSet(method: string, value: string): void {
    this.command(method, this.dialect.value(value));
  }

  wenDuSheBeiSetArray(method: string, numbers: readonly (number | string)[]): void {
    this.command(method, `[${numbers.join(',')}]`);
  }

  private command(method: string, param: string) {
    this.busy.command(this.link, () => this.write(method, param));
  }

  /** To the Wi-Fi module itself, without a cover. */
  tellModule(text: string): void {
    this.link.command(() => this.link.publish(`ServerProducerToClient${this.mac}`, text));
  }

  /** Gives the status, unless the report holds none. */
  private take({ ERR, param }: Report, exported = true): ThermostatStatus | undefined {
    this.state.tongXunYiChang = !is(ERR, 0);
    if (!Array.isArray(param)) return undefined;
    this.wenDuParam = param;
    const status = statusOf(param);
    takeIn((this.state.status ??= watched(status)), status);
    if (exported) this.daoChuData.push(liveRow(status.panel.reading));
    return status;
  }

  private reported(report: Report) {
    const { state, dialect } = this;
    if (isProgram(report)) {
      this.listeners.program?.(report.param);
      return this.busy.answered();
    }
    const status = this.take(report);
    this.busy.answered();
    this.loading.done();
    if (!this.link.lan.udpIsConnect) state.dangQianWenDu = undefined;
    if (!status) return;
    this.isTold = true;
    const { model, firmware } = places.thermostat;
    if (dialect.hasKinds) state.flags = flagsAfter(state.flags, this.wenDuParam[model], this.wenDuParam[firmware]);
  }

  private datagram(report: Report) {
    if (isProgram(report)) return;
    const status = this.take(report, !this.dialect.skipsDatagrams);
    if (!status) return;
    this.state.dangQianWenDu = status.reading;
    this.stopBelieving?.();
    this.stopBelieving = this.screen.limit(believedFor, () => (this.state.dangQianWenDu = undefined));
  }

  /** What the settings page is opened with. */
  settingsParams(): ThermostatSettingsParams {
    const { modelAt, firmwareAt, modelOrSwitch } = this.dialect;
    const hasModel = !modelOrSwitch || numberOf(this.wenDuParam[modelAt]) > 1;
    const named = (value: unknown) => (hasModel && !is(value, 0) ? value : null);
    return {
      ...aboutDevice(this.device),
      zaiXian: this.state.zaiXian,
      isShare: this.device.share,
      wenDuParam: [...this.wenDuParam],
      guJianVersion: this.state.guJianVersion,
      chanPinGuJianVersion: named(this.wenDuParam[firmwareAt]),
      chanPinXingHao: named(this.wenDuParam[modelAt]),
      firmwareAt,
      daoChuData: [...this.daoChuData],
      ...(!this.dialect.keepsAddress && this.link.lanAddress),
    };
  }
}
