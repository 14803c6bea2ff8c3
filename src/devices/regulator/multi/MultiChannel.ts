/** The page of a controller with several channels: each is a panel, and the controller has power, buzzer and key lock. */
import { runInAction } from 'mobx';

import { Screen, watched } from '../../../navigation/Screen';
import type { RouteName } from '../../../navigation/routes';
import { emit } from '../../../shell/events';
import { joined, t } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { deviceOf, followed } from '../../kit/binding/deviceOf';
import { Keypad } from '../../kit/entry/Keypad';
import { Busy } from '../../kit/line/Busy';
import { flip, takeIn, turn } from '../../kit/line/turn';
import { DeviceLink } from '../../kit/line/DeviceLink';
import { numberOf } from '../../kit/readings/numberOf';
import { at } from '../../kit/readings/readings';
import { aboutDevice } from '../../kit/settings/params';
import type { DeviceParams } from '../../record';
import { Commands, type Param } from '../Commands';
import { Panel } from '../panel/Panel';
import type { MultiChannelSettingsParams } from '../settings/IndexDuoLu';
import type { RegulatorParams } from '../single/IndexWenDuZDLK8';
import { channelOf } from '../status';

/** Each is 1 or 0, and named as its command. */
const infoOf = (info: unknown) => ({
  e_stop: numberOf(at(info, 0)),
  beep: numberOf(at(info, 1)),
  lock: numberOf(at(info, 2)),
});

export class MultiChannel extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  /** Handed on as they are: a channel's new name shows on every page that holds its record. */
  private readonly childDevices = (this.device.childDevices ?? []).map(record => followed(this, record));
  readonly info = watched(infoOf([]));
  readonly state = watched({
    /** One for every channel that was ever reported: a dialog outlives its channel. */
    panels: [] as Panel[],
    /** Of the last report. */
    channelCount: 0,
    isOffline: false,
  });

  readonly busy = new Busy(this);
  readonly keypad = new Keypad(this);
  private readonly link: DeviceLink = new DeviceLink(this, {
    renewOn: ['refSheBeiZaiXian', 'refDuoLuGaiLanParam'],
    connectQjMqtt: () => {
      this.link.subscribe(`returnisonline${this.mac}`, 0);
      this.link.subscribe(`PROWT${this.mac}`, 0);
      this.commands.find();
    },
    lacks: () => !this.state.channelCount,
    reports: {
      [`returnisonline${this.mac}`]: ({ isOnLine }) => (this.state.isOffline = isOnLine === false),
      [`PROWT${this.mac}`]: report => runInAction(() => this.reported(report)),
    },
    lists: { [`PROWT${this.mac}`]: () => this.busy.answered() },
  });
  private readonly commands = new Commands(this.link, this.busy, this.mac);

  protected override open() {
    this.place.setParams({ navigateCaoZuoPress: () => this.gengDuoCaoZuo() });
    this.link.open();
  }

  protected override close() {
    emit('refSheBeiFenLei');
  }

  get channels(): Panel[] {
    return this.state.panels.slice(0, this.state.channelCount);
  }

  private reported({ method, info, param }: Report) {
    this.busy.answered();
    this.state.isOffline = false;
    if (method !== 'front' || !Array.isArray(param)) return;
    const { state } = this;
    takeIn(this.info, infoOf(info));
    if (param.length > state.panels.length) state.panels = param.map((_, ch) => state.panels[ch] ?? this.panelOf(ch));
    state.channelCount = param.length;
    param.forEach((channel: unknown, ch) => {
      const panel = state.panels[ch]!;
      const { status, counts } = channelOf(channel);
      panel.reported(status, Array.isArray(channel) ? channel : []);
      panel.counted(counts);
      panel.inching.reported(status.inching, status.keepTime);
    });
  }

  /** Channels count from 0 in commands, and from 1 in addresses. */
  private panelOf(ch: number): Panel {
    const set = (method: string, value: Param) => this.wenDuSheBeiSetZong(method, `[${ch},${value}]`);
    const panel: Panel = new Panel(this, {
      macAddress: `${this.mac}_${ch + 1}`,
      keypad: this.keypad,
      set,
      steer: set,
      tell: (method, value) => this.commands.tell(method, `[${ch},${value}]`),
      faultBlocks: () => true,
      isAllOff: () => this.info.e_stop === 0,
      restarts: 'changed',
      idleTime: '--',
      countFor: list => panel.counts[list],
    });
    return panel;
  }

  wenDuSheBeiSetZong(method: string, param: Param): void {
    this.commands.wenDuSheBeiSet(method, param);
  }

  setPower(on: 0 | 1): void {
    turn(this, this.info, 'e_stop', on, () => this.wenDuSheBeiSetZong('e_stop', on));
  }

  flip(key: 'beep' | 'lock'): void {
    flip(this, this.info, key, to => this.wenDuSheBeiSetZong(key, to));
  }

  nameOf(ch: number): string {
    return this.childDevices[ch]?.nickName ?? joined(t('DUOLU通道'), ch + 1);
  }

  get recordCount(): number {
    return this.childDevices.length;
  }

  openChannel(ch: number): void {
    const record = this.childDevices[ch];
    if (!record) return;
    const params = { shebeiValue: record, isDuoLu: true, title: record.nickName };
    this.place.navigate(record.controllerURL as RouteName, params satisfies Partial<RegulatorParams>);
  }

  gengDuoCaoZuo(): void {
    this.place.navigate('SheBeiCaoZuoIndexDuoLuCaoZuoScreen', {
      ...aboutDevice(this.device),
      guJianVersion: this.device.guJianVersion,
      isShare: this.device.share,
      sheBeiValueChilds: this.childDevices,
    } satisfies Partial<MultiChannelSettingsParams>);
  }
}
