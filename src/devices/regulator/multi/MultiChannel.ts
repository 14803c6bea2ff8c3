/** The page of a controller with several channels: each is a panel, and the controller has power, buzzer and key lock. */
import { runInAction } from 'mobx';

import { Screen, observableState } from '../../../navigation/Screen';
import type { RouteName } from '../../../navigation/routes';
import { emit } from '../../../shell/events';
import { joinTexts, t } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { deviceOf, followRenames } from '../../kit/binding/deviceOf';
import { Keypad } from '../../kit/entry/Keypad';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { toggleOptimistically, applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { DeviceLink } from '../../kit/link/DeviceLink';
import { numberOf } from '../../kit/readings/numberOf';
import { itemAt } from '../../kit/readings/readings';
import { deviceSettingsParams } from '../../kit/settings/params';
import type { DeviceParams } from '../../record';
import { Commands, type Param } from '../Commands';
import { Panel } from '../panel/Panel';
import type { MultiChannelSettingsParams } from '../settings/MultiChannelSettings';
import type { RegulatorParams } from '../single/Regulator';
import { parseChannel } from '../status';

/** Each is 1 or 0, and named as its command. */
const parseInfo = (info: unknown) => ({
  e_stop: numberOf(itemAt(info, 0)),
  beep: numberOf(itemAt(info, 1)),
  lock: numberOf(itemAt(info, 2)),
});

export class MultiChannel extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  /** Handed on as they are: a channel's new name shows on every page that holds its record. */
  private readonly childDevices = (this.device.childDevices ?? []).map(record => followRenames(this, record));
  readonly info = observableState(parseInfo([]));
  readonly state = observableState({
    /** One for every channel that was ever reported: a dialog outlives its channel. */
    panels: [] as Panel[],
    /** Of the last report. */
    channelCount: 0,
    isOffline: false,
  });

  readonly busy = new BusyOverlay(this);
  readonly keypad = new Keypad(this);
  private readonly link: DeviceLink = new DeviceLink(this, {
    reconnectOn: ['refSheBeiZaiXian', 'refDuoLuGaiLanParam'],
    connectQjMqtt: () => {
      this.link.subscribe(`returnisonline${this.mac}`, 0);
      this.link.subscribe(`PROWT${this.mac}`, 0);
      this.commands.find();
    },
    needsData: () => !this.state.channelCount,
    reportHandlers: {
      [`returnisonline${this.mac}`]: ({ isOnLine }) => (this.state.isOffline = isOnLine === false),
      [`PROWT${this.mac}`]: report => runInAction(() => this.onReport(report)),
    },
    listHandlers: { [`PROWT${this.mac}`]: () => this.busy.hide() },
  });
  private readonly commands = new Commands(this.link, this.busy, this.mac);

  protected override onOpen() {
    this.navigation.setParams({ navigateCaoZuoPress: () => this.gengDuoCaoZuo() });
    this.link.open();
  }

  protected override onClose() {
    emit('refSheBeiFenLei');
  }

  get channels(): Panel[] {
    return this.state.panels.slice(0, this.state.channelCount);
  }

  private onReport({ method, info, param }: Report) {
    this.busy.hide();
    this.state.isOffline = false;
    if (method !== 'front' || !Array.isArray(param)) return;
    const { state } = this;
    applyReport(this.info, parseInfo(info));
    if (param.length > state.panels.length)
      state.panels = param.map((_, ch) => state.panels[ch] ?? this.createPanel(ch));
    state.channelCount = param.length;
    param.forEach((channel: unknown, ch) => {
      const panel = state.panels[ch]!;
      const { status, counts } = parseChannel(channel);
      panel.applyStatus(status, Array.isArray(channel) ? channel : []);
      panel.applyCounts(counts);
      panel.inching.applyReport(status.inching, status.keepTime);
    });
  }

  /** Channels count from 0 in commands, and from 1 in addresses. */
  private createPanel(ch: number): Panel {
    const sendCommand = (method: string, value: Param) => this.wenDuSheBeiSetZong(method, `[${ch},${value}]`);
    const panel: Panel = new Panel(this, {
      macAddress: `${this.mac}_${ch + 1}`,
      keypad: this.keypad,
      sendCommand,
      controlRun: sendCommand,
      sendInchingCommand: (method, value) => this.commands.sendWithoutOverlay(method, `[${ch},${value}]`),
      isRelayBlockedByFault: () => true,
      isControllerOff: () => this.info.e_stop === 0,
      countdownRestarts: 'changed',
      idleTimeText: '--',
      getListCount: list => panel.counts[list],
    });
    return panel;
  }

  wenDuSheBeiSetZong(method: string, param: Param): void {
    this.commands.wenDuSheBeiSet(method, param);
  }

  setPower(on: 0 | 1): void {
    setOptimistically(this, this.info, 'e_stop', on, () => this.wenDuSheBeiSetZong('e_stop', on));
  }

  toggleSetting(name: 'beep' | 'lock'): void {
    toggleOptimistically(this, this.info, name, newValue => this.wenDuSheBeiSetZong(name, newValue));
  }

  channelName(ch: number): string {
    return this.childDevices[ch]?.nickName ?? joinTexts(t('DUOLU通道'), ch + 1);
  }

  get recordCount(): number {
    return this.childDevices.length;
  }

  openChannel(ch: number): void {
    const record = this.childDevices[ch];
    if (!record) return;
    const params = { shebeiValue: record, isDuoLu: true, title: record.nickName };
    this.navigation.navigate(record.controllerURL as RouteName, params satisfies Partial<RegulatorParams>);
  }

  gengDuoCaoZuo(): void {
    this.navigation.navigate('SheBeiCaoZuoIndexDuoLuCaoZuoScreen', {
      ...deviceSettingsParams(this.device),
      guJianVersion: this.device.guJianVersion,
      isShare: this.device.share,
      sheBeiValueChilds: this.childDevices,
    } satisfies Partial<MultiChannelSettingsParams>);
  }
}
