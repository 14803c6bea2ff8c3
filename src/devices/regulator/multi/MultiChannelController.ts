/**
 * The screen of a multi-channel controller. Each channel has a panel. Power, beep and key lock are common to all
 * channels.
 */
import { runInAction } from 'mobx';

import { Screen, observableState } from '../../../navigation/Screen';
import type { RouteName } from '../../../navigation/routes';
import { reloadDeviceList } from '../../../shell/events';
import { joinTexts, t } from '../../../shell/i18n';
import type { Message } from '../../../shell/links/MqttConnection';
import type { Report } from '../../../shell/links/report';
import { deviceFromParams, followDeviceRenames } from '../../kit/binding/deviceFromParams';
import { Keypad } from '../../kit/entry/Keypad';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { toggleOptimistically, applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { BrokerLink } from '../../kit/link/BrokerLink';
import { parseNumber } from '../../kit/readings/parseNumber';
import { itemAt } from '../../kit/readings/readings';
import { createDeviceSettingsParams } from '../../kit/settings/params';
import type { DeviceParams } from '../../record';
import { RegulatorCommands, type CommandParam } from '../RegulatorCommands';
import { Panel } from '../panel/Panel';
import type { MultiChannelSettingsParams } from '../settings/MultiChannelSettings';
import type { RegulatorParams } from '../single/Regulator';
import { parseChannel } from '../status';

/** Parses the settings of the whole controller. Each is 1 or 0, and has the name of the command that changes it. */
const parseControllerState = (info: unknown) => ({
  /** 0 if the controller is switched off. */
  e_stop: parseNumber(itemAt(info, 0)),
  beep: parseNumber(itemAt(info, 1)),
  lock: parseNumber(itemAt(info, 2)),
});

export class MultiChannelController extends Screen<DeviceParams> {
  readonly device = deviceFromParams(this);
  readonly mac = this.device.macAddress;
  /**
   * The records of the channels. They are shared with the settings page, so that a new name shows immediately on both
   * screens.
   */
  private readonly childDevices = (this.device.childDevices ?? []).map(record => followDeviceRenames(this, record));
  readonly controllerState = observableState(parseControllerState([]));
  readonly state = observableState({
    /**
     * The panels of all channels that were ever reported. A dialog stays open if its channel is missing in a later
     * report.
     */
    panels: [] as Panel[],
    /** The number of channels in the last report. 0 if there was none since the controller was last offline. */
    channelCount: 0,
    isOffline: false,
  });

  readonly busy = new BusyOverlay(this);
  readonly keypad = new Keypad(this);
  private readonly link: BrokerLink = new BrokerLink(this, {
    refreshOn: ['refSheBeiZaiXian', 'refDuoLuGaiLanParam'],
    connectQjMqtt: () => {
      this.link.subscribe(`returnisonline${this.mac}`, 0);
      this.link.subscribe(`PROWT${this.mac}`, 0);
      this.commands.queryStatus();
    },
    needsData: () => !this.state.channelCount,
    reportHandlers: {
      [`returnisonline${this.mac}`]: ({ isOnLine }) => {
        this.state.isOffline = isOnLine === false;
        if (this.state.isOffline) this.state.channelCount = 0;
      },
      [`PROWT${this.mac}`]: (report, message) => {
        runInAction(() => this.onReport(report, message));
        this.busy.hide();
      },
    },
    listHandlers: { [`PROWT${this.mac}`]: () => this.busy.hide() },
  });
  private readonly commands = new RegulatorCommands(this.link, this.busy, this.mac);

  protected override onOpen() {
    this.setHeaderAction(() => this.gengDuoCaoZuo());
    this.link.open();
  }

  protected override onClose() {
    reloadDeviceList();
  }

  /** The panels of the channels in the last report. */
  get channels(): Panel[] {
    return this.state.panels.slice(0, this.state.channelCount);
  }

  private onReport({ method, info, param }: Report, { retained }: Message) {
    // A message that the broker has stored may be older than the last connection of the controller.
    if (!retained) this.state.isOffline = false;
    // Only "front" reports contain the channels.
    if (method !== 'front' || !Array.isArray(param)) return;
    const { state } = this;
    applyReport(this.controllerState, parseControllerState(info));
    const hasNewChannels = param.length > state.panels.length;
    if (hasNewChannels)
      state.panels = param.map((_, channelIndex) => state.panels[channelIndex] ?? this.createPanel(channelIndex));
    state.channelCount = param.length;
    param.forEach((channel: unknown, channelIndex) => {
      const panel = state.panels[channelIndex]!;
      const { status, counts } = parseChannel(channel);
      panel.applyStatus(status, Array.isArray(channel) ? channel : []);
      panel.applyCounts(counts);
      panel.inching.applyReport(status.inching, status.holdTime);
    });
  }

  /** Channels are counted from 0 in commands, but from 1 in MAC addresses. */
  private createPanel(channelIndex: number): Panel {
    const sendCommand = (method: string, value: CommandParam) =>
      this.wenDuSheBeiSetZong(method, `[${channelIndex},${value}]`);
    const panel: Panel = new Panel(this, {
      macAddress: `${this.mac}_${channelIndex + 1}`,
      keypad: this.keypad,
      busy: this.busy,
      sendCommand,
      sendProgramCommand: sendCommand,
      sendInchingCommand: (method, value) => this.commands.sendWithoutOverlay(method, `[${channelIndex},${value}]`),
      isControllerOff: () => this.controllerState.e_stop === 0,
      countdownRestarts: 'changed',
      idleTimeText: '--',
      getListCount: list => panel.counts[list],
    });
    return panel;
  }

  /** Changes a setting of the controller, or of a channel if `param` contains its number. */
  wenDuSheBeiSetZong(method: string, param: CommandParam): void {
    this.commands.wenDuSheBeiSet(method, param);
  }

  setPower(on: 0 | 1): void {
    setOptimistically(this, this.controllerState, 'e_stop', on, () => this.wenDuSheBeiSetZong('e_stop', on));
  }

  toggleSetting(name: 'beep' | 'lock'): void {
    toggleOptimistically(this, this.controllerState, name, newValue => this.wenDuSheBeiSetZong(name, newValue));
  }

  getChannelName(channelIndex: number): string {
    return this.childDevices[channelIndex]?.nickName ?? joinTexts(t('DUOLU通道'), channelIndex + 1);
  }

  get childDeviceCount(): number {
    return this.childDevices.length;
  }

  openChannel(channelIndex: number): void {
    const record = this.childDevices[channelIndex];
    if (!record) return;
    const params = { shebeiValue: record, isDuoLu: true, title: record.nickName };
    this.navigation.navigate(record.controllerURL as RouteName, params satisfies Partial<RegulatorParams>);
  }

  /** "More operations": opens the settings page. */
  gengDuoCaoZuo(): void {
    this.navigation.navigate('SheBeiCaoZuoIndexDuoLuCaoZuoScreen', {
      ...createDeviceSettingsParams(this.device),
      guJianVersion: this.device.guJianVersion,
      isShare: this.device.share,
      sheBeiValueChilds: this.childDevices,
    } satisfies Partial<MultiChannelSettingsParams>);
  }
}
