/** The speaker that speaks JSON. Its controls move at once, and stay so until a report says otherwise. */
import { Screen, watched } from '../../../navigation/Screen';
import { BleModuleYinXiang } from '../../../shell/links/ble';
import { chinese, t } from '../../../shell/i18n';
import { Draft } from '../../kit/entry/Draft';
import { BluetoothLink } from '../../kit/line/BluetoothLink';
import { alertUnreachable, type SpeakerParams } from '../opening';
import { kinds, TextSetting } from '../TextSetting';
import {
  byteLengthOf,
  decodeMessage,
  encodeMessage,
  flatGains,
  JSON_NOTIFY_UUID_ALT,
  JsonCmd,
  masked,
  maxPayloadBytes,
  readMessage,
  type SpeakerState,
  type Track,
  type TrackPage,
} from './messages';

export type Tab = 'play' | 'effect' | 'settings';

export class YinXiangJsonControl extends Screen<SpeakerParams> {
  readonly mac = this.params.lianJieMAC ?? '';
  readonly state = watched({
    name: this.params.deviceName ?? '',
    connecting: true,
    connected: false,
    errText: '',
    tab: 'play' as Tab,
    sheet: '' as '' | 'tracks' | 'eq',

    version: '',
    source: '',
    loop: '',
    effect: '',
    playing: false,
    volume: undefined as number | undefined,
    currentTrack: undefined as Track | undefined,
    promptTone: false,
    passwordEnabled: false,

    tracks: [] as Track[],
    trackHasMore: false,
    trackLoading: false,
  });
  readonly btName = new TextSetting(this, kinds.name, name => this.send(JsonCmd.setDeviceName(name)));
  readonly btPassword = new TextSetting(this, kinds.password, digits => this.send(JsonCmd.setPassword(digits)));
  /** By band. They go out together: one that was moved stands against the answers to earlier moves. */
  readonly gains = new Draft<Record<number, number>>([]);

  private mtu: number | undefined;
  private trackPage = 1;
  private volumeDragging = false;
  private stopErrTimer: (() => void) | undefined;
  private readonly link = new BluetoothLink(this, BleModuleYinXiang, error => {
    console.log('JSON 设备断开:', error);
    this.state.connected = false;
    // The slider goes with the link, and is never let go.
    this.volumeDragging = false;
  });

  protected override open(): void {
    void this.connect();
  }

  override toast(text: string): void {
    super.toast(text, 1200);
  }

  // The link

  async connect(): Promise<void> {
    const { link, state } = this;
    if (link.isConnecting) return;
    Object.assign(state, { connecting: true, errText: '' });
    const failure = await link.connect(this.mac);
    Object.assign(state, { connecting: false, connected: !failure });
    if (failure) {
      console.log('JSON 设备连接失败:', failure);
      return alertUnreachable(this);
    }
    const { manager, peripheral } = BleModuleYinXiang;
    this.mtu = peripheral?.mtu;
    state.name ||= peripheral?.name ?? '';

    let started = false;
    const start = () => {
      if (started) return;
      started = true;
      this.subscribe();
      this.send(JsonCmd.getState());
    };
    // Some phones never end a discovery that has done its work.
    link.later(1500, start);
    link.whileLinked(manager.discover(this.mac)).then(start, (error: unknown) => {
      console.log('服务发现失败，延时重试:', error);
      link.later(800, start);
    });
  }

  private subscribe(): void {
    this.link.monitor(value => {
      if (!(value instanceof Error)) return this.handleNotify(value);
      console.log('JSON 通知订阅失败:', value);
      this.tryAltNotify();
    });
  }

  /** On every link anew: a speaker that needed it once needs it after reconnecting too. */
  private tryAltNotify(): void {
    const hear = (value: string | Error) =>
      value instanceof Error ? console.log('JSON 通知订阅失败(备用特征值):', value) : this.handleNotify(value);
    this.link.monitor(hear, 'json', JSON_NOTIFY_UUID_ALT);
  }

  disconnect(): void {
    this.link.disconnect();
    this.place.close();
  }

  private send(request: string): void {
    if (!this.link.id) return;
    const [length, limit] = [byteLengthOf(request), maxPayloadBytes(this.mtu)];
    if (length > limit) {
      console.log('JSON 超过单帧上限:', length, '>', limit, masked(JSON.parse(request)));
      return this.showError(chinese(`报文超过 ${limit} 字节`));
    }
    this.link.writeValue(encodeMessage(request)).catch((error: unknown) => {
      console.log('JSON 写入失败:', error);
      this.showError(chinese('写入失败，请重试'));
    });
  }

  private showError(text: string): void {
    this.state.errText = text;
    this.stopErrTimer?.();
    this.stopErrTimer = this.later(3000, () => (this.state.errText = ''));
  }

  // What the speaker says

  private handleNotify(value: string): void {
    const message = decodeMessage(value);
    if (!message) return;
    console.log('收到 JSON:', masked(message));
    const { error, state, confirmed, tracks, eq } = readMessage(message);
    if (error !== undefined) this.showError(error || chinese('设备返回错误'));
    if (state) this.applyState(state);
    if (confirmed) this.toast(t('LANYA修改成功'));
    if (tracks) this.applyTrackList(tracks);
    if (eq) this.gains.reported(eq);
  }

  private applyState({ btName, btPassword, volume, ...told }: Partial<SpeakerState>): void {
    Object.assign(this.state, told);
    if (volume !== undefined && !this.volumeDragging) this.state.volume = volume;
    this.btName.told(btName);
    this.btPassword.told(btPassword);
  }

  private applyTrackList({ list, page, isEmpty, total, hasMore }: TrackPage): void {
    const { state } = this;
    state.trackLoading = false;
    // The second answer to a page that was asked for twice.
    if (page !== 1 && page <= this.trackPage) return;
    this.trackPage = page;
    state.tracks = page === 1 ? list : [...state.tracks, ...list];
    state.trackHasMore = hasMore ?? (!isEmpty && state.tracks.length < (total ?? 0));
  }

  // The controls

  setSource(source: string): void {
    this.send(JsonCmd.setSource((this.state.source = source)));
  }

  setLoop(loop: string): void {
    this.send(JsonCmd.setLoop((this.state.loop = loop)));
  }

  setEffect(effect: string): void {
    this.send(JsonCmd.setEffect((this.state.effect = effect)));
  }

  setPromptTone(on: boolean): void {
    this.send(JsonCmd.setPromptTone((this.state.promptTone = on)));
  }

  setPasswordEnabled(on: boolean): void {
    this.send(JsonCmd.setPasswordEnabled((this.state.passwordEnabled = on)));
  }

  togglePlay(): void {
    this.state.playing = !this.state.playing;
    this.send(this.state.playing ? JsonCmd.play() : JsonCmd.pause());
  }

  skip(to: 'prev' | 'next'): void {
    this.send(JsonCmd[to]());
  }

  grabVolume(): void {
    this.volumeDragging = true;
  }

  letVolumeGo(): void {
    this.volumeDragging = false;
  }

  setVolume(volume: number): void {
    this.letVolumeGo();
    this.send(JsonCmd.setVolume((this.state.volume = volume)));
  }

  // The sheets

  openTracks(): void {
    this.state.sheet = 'tracks';
    if (!this.state.tracks.length) this.fetchTracks(1);
  }

  refreshTracks(): void {
    this.state.tracks = [];
    this.trackPage = 1;
    this.fetchTracks(1);
  }

  moreTracks(): void {
    this.fetchTracks(this.trackPage + 1);
  }

  private fetchTracks(page: number): void {
    this.state.trackLoading = true;
    this.send(JsonCmd.getTrackList(page));
  }

  playTrack({ given }: Track): void {
    if (given !== undefined) this.send(JsonCmd.playTrack(given));
    this.state.sheet = '';
  }

  openEq(): void {
    this.state.sheet = 'eq';
    this.gains.drop();
    this.send(JsonCmd.getEq());
  }

  setBand(band: number, gain: number): void {
    this.gains.change({ [band]: gain });
    this.send(JsonCmd.setEq(Object.values(this.gains.shown)));
  }

  resetEq(): void {
    this.gains.drop();
    this.gains.reported(flatGains);
    this.send(JsonCmd.resetEq());
  }
}
