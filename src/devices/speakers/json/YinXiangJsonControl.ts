/**
 * The screen of a speaker that uses the JSON protocol. Its controls show a new value at once, and keep it until the
 * speaker reports another one.
 */
import { Screen, observableState } from '../../../navigation/Screen';
import { BleModuleYinXiang } from '../../../shell/links/BleModule';
import { createNotificationReader } from '../../../shell/links/createNotificationReader';
import { reloadDeviceList } from '../../../shell/events';
import { keepChinese, t } from '../../../shell/i18n';
import { Draft } from '../../kit/entry/Draft';
import { BluetoothLink } from '../../kit/link/BluetoothLink';
import { renameStoredSpeaker, saveBlueDevice } from '../../kit/phone/storedSpeakers';
import { alertUnreachable, type SpeakerParams } from '../alertUnreachable';
import { textRules, TextSetting } from '../TextSetting';
import {
  byteLengthOf,
  decodeMessage,
  encodeMessage,
  flatGains,
  JSON_NOTIFY_UUID_ALT,
  JsonCmd,
  stringifyForLog,
  maxPayloadBytes,
  parseMessage,
  type SpeakerState,
  type Track,
  type TrackPage,
} from './messages';

/** The time between two queries of the state, in ms. */
const stateQueryInterval = 2000;
/** How many queries of the state the app sends without a reply. */
const maxStateQueries = 10;

export type Tab = 'play' | 'effect' | 'settings';

export class YinXiangJsonControl extends Screen<SpeakerParams> {
  readonly mac = this.params.lianJieMAC ?? '';
  readonly state = observableState({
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
  readonly btName = new TextSetting(this, textRules.name, name => this.send(JsonCmd.setDeviceName(name)));
  readonly btPassword = new TextSetting(this, textRules.password, digits => this.send(JsonCmd.setPassword(digits)));
  /**
   * The gains of the equalizer by band, in dB. Each command contains all bands, so a reply to an earlier command must
   * not replace a band that the user has changed since.
   */
  readonly gains = new Draft<Record<number, number>>([]);

  /** The connection's MTU in bytes, which limits the length of a request. */
  private mtu: number | undefined;
  private readonly readNotification = createNotificationReader(decodeMessage, error =>
    // Don't log the error's message: it quotes the text, which may contain the password.
    console.log('JSON 解析失败:', (error as Error).name),
  );
  /** How many more queries of the state the app sends. None are left once the state has arrived. */
  private remainingStateQueries = 0;
  /** Whether the app has subscribed to the speaker's notifications, and this hasn't failed so far. */
  private isSubscribed = false;
  /** The number of the last loaded page of the track list. */
  private trackPage = 1;
  /** Whether the user is dragging the volume slider. Reports don't change the volume meanwhile. */
  private volumeDragging = false;
  /** Whether the speaker was passed to `saveBlueDevice`. */
  private isStored = false;
  private stopErrTimer: (() => void) | undefined;
  private readonly link = new BluetoothLink(this, BleModuleYinXiang, error => {
    console.log('JSON 设备断开:', error);
    this.state.connected = false;
    // The slider disappears without reporting the end of a drag.
    this.volumeDragging = false;
  });

  protected override onOpen(): void {
    void this.connect();
  }

  protected override onClose(): void {
    reloadDeviceList();
  }

  override toast(text: string): void {
    super.toast(text, 1200);
  }

  // Connection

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
    const { peripheral } = BleModuleYinXiang;
    this.mtu = peripheral?.mtu;
    if (!state.name) state.name = peripheral?.name ?? '';
    this.queryStateAfterDiscovery();
  }

  /** Queries the speaker's state as soon as the phone has discovered its services. */
  private queryStateAfterDiscovery(): void {
    const { link } = this;
    let hasStarted = false;
    const startQueries = () => {
      if (hasStarted) return;
      hasStarted = true;
      this.remainingStateQueries = maxStateQueries;
      this.isSubscribed = false;
      this.queryState();
    };
    // Start after 1.5 s in any case: on some phones, the discovery succeeds, but its promise never settles.
    link.runAfter(1500, startQueries);
    const discovery = link.resolveIfStillConnected(BleModuleYinXiang.manager.discoverCharacteristics(this.mac));
    discovery.then(startQueries, (error: unknown) => {
      console.log('服务发现失败，延时重试:', error);
      link.runAfter(800, startQueries);
    });
  }

  /**
   * Subscribes to the speaker's notifications and queries its state. Repeats this for a while until the state arrives,
   * because the phone may not know the speaker's services yet.
   */
  private queryState(): void {
    const { link } = this;
    if (this.remainingStateQueries <= 0) return;
    if (!this.isSubscribed) this.subscribe();
    // The subscription starts a moment later. A reply before that would be lost.
    link.runAfter(0, () => {
      const queryAgain = () => {
        link.runAfter(stateQueryInterval, () => this.queryState());
      };
      const onSent = () => {
        this.remainingStateQueries--;
        queryAgain();
      };
      // Send the next query only after this one: an Android phone sends nothing before it has discovered the services,
      // and more queries would only delay the user's commands.
      const sending = this.write(JsonCmd.getState());
      sending?.then(onSent, queryAgain);
    });
  }

  private subscribe(): void {
    this.isSubscribed = true;
    this.link.monitor(value => {
      if (!(value instanceof Error)) return this.handleNotify(value);
      console.log('JSON 通知订阅失败:', value);
      this.tryAltNotify();
    });
  }

  /** Subscribes to the alternative characteristic after the subscription to the usual one has failed. */
  private tryAltNotify(): void {
    const onNotification = (value: string | Error) => {
      if (!(value instanceof Error)) return this.handleNotify(value);
      console.log('JSON 通知订阅失败(备用特征值):', value);
      this.isSubscribed = false;
    };
    this.link.monitor(onNotification, 'json', JSON_NOTIFY_UUID_ALT);
  }

  /** Ends the connection and closes the screen. */
  disconnect(): void {
    this.link.disconnect();
    this.navigation.close();
  }

  private send(request: string): void {
    this.write(request)?.catch(() => this.showError(keepChinese('写入失败，请重试')));
  }

  /** Rejects if the write fails. Returns `undefined` if the request is too long for the connection. */
  private write(request: string): Promise<void> | undefined {
    if (!this.link.id) return undefined;
    const length = byteLengthOf(request);
    const limit = maxPayloadBytes(this.mtu);
    if (length > limit) {
      console.log('JSON 超过单帧上限:', length, '>', limit, stringifyForLog(JSON.parse(request)));
      this.showError(keepChinese(`报文超过 ${limit} 字节`));
      return undefined;
    }
    return this.link.writeBase64(encodeMessage(request)).catch((error: unknown) => {
      console.log('JSON 写入失败:', error);
      throw error;
    });
  }

  private showError(text: string): void {
    this.state.errText = text;
    this.stopErrTimer?.();
    this.stopErrTimer = this.runAfter(3000, () => (this.state.errText = ''));
  }

  // Messages from the speaker

  private handleNotify(value: string): void {
    const message = this.readNotification(value);
    if (!message) return;
    console.log('收到 JSON:', stringifyForLog(message));
    const { error, state, isChangeConfirmed, tracks, eq } = parseMessage(message);
    if (error !== undefined) {
      this.showError(error || keepChinese('设备返回错误'));
      this.remainingStateQueries = 0;
    }
    if (state) {
      this.applyState(state);
      const isWholeState = isChangeConfirmed === undefined;
      if (isWholeState) this.remainingStateQueries = 0;
      if (!this.isStored) this.store();
      if (isChangeConfirmed) {
        this.toast(t('LANYA修改成功'));
        if (state.btName) void renameStoredSpeaker(this.mac, state.btName);
      }
    }
    if (tracks) this.applyTrackList(tracks);
    if (eq) this.gains.applyReport(eq);
  }

  /** Stores the speaker for the device list. */
  private store(): void {
    this.isStored = true;
    void saveBlueDevice(this.mac, this.state.name || null, 'BlueYinXiangJsonControlScreen');
  }

  private applyState({ btName, btPassword, volume, ...fields }: Partial<SpeakerState>): void {
    Object.assign(this.state, fields);
    if (volume !== undefined && !this.volumeDragging) this.state.volume = volume;
    this.btName.applyReport(btName);
    this.btPassword.applyReport(btPassword);
  }

  private applyTrackList({ list, page, isEmpty, total, hasMore }: TrackPage): void {
    const { state } = this;
    state.trackLoading = false;
    const isFirstPage = page === 1;
    // If the same page was requested twice, ignore the second reply.
    const isRepeated = !isFirstPage && page <= this.trackPage;
    if (isRepeated) return;
    this.trackPage = page;
    state.tracks = isFirstPage ? list : [...state.tracks, ...list];
    // For speakers that don't say whether there are more pages.
    const areTracksMissing = !isEmpty && state.tracks.length < (total ?? 0);
    state.trackHasMore = hasMore ?? areTracksMissing;
  }

  // Controls

  setSource(source: string): void {
    this.state.source = source;
    this.send(JsonCmd.setSource(source));
  }

  setLoop(loop: string): void {
    this.state.loop = loop;
    this.send(JsonCmd.setLoop(loop));
  }

  setEffect(effect: string): void {
    this.state.effect = effect;
    this.send(JsonCmd.setEffect(effect));
  }

  setPromptTone(on: boolean): void {
    this.state.promptTone = on;
    this.send(JsonCmd.setPromptTone(on));
  }

  setPasswordEnabled(on: boolean): void {
    this.state.passwordEnabled = on;
    this.send(JsonCmd.setPasswordEnabled(on));
  }

  togglePlay(): void {
    this.state.playing = !this.state.playing;
    this.send(this.state.playing ? JsonCmd.play() : JsonCmd.pause());
  }

  skipTrack(direction: 'prev' | 'next'): void {
    this.send(JsonCmd[direction]());
  }

  onVolumeDragStart(): void {
    this.volumeDragging = true;
  }

  onVolumeDragEnd(): void {
    this.volumeDragging = false;
  }

  setVolume(volume: number): void {
    this.onVolumeDragEnd();
    this.state.volume = volume;
    this.send(JsonCmd.setVolume(volume));
  }

  // Track list and equalizer

  openTracks(): void {
    this.state.sheet = 'tracks';
    if (!this.state.tracks.length) this.fetchTracks(1);
  }

  refreshTracks(): void {
    this.state.tracks = [];
    this.trackPage = 1;
    this.fetchTracks(1);
  }

  loadMoreTracks(): void {
    this.fetchTracks(this.trackPage + 1);
  }

  private fetchTracks(page: number): void {
    this.state.trackLoading = true;
    this.send(JsonCmd.getTrackList(page));
  }

  playTrack({ reportedId }: Track): void {
    if (reportedId !== undefined) this.send(JsonCmd.playTrack(reportedId));
    this.state.sheet = '';
  }

  openEq(): void {
    this.state.sheet = 'eq';
    this.gains.clearChanges();
    this.send(JsonCmd.getEq());
  }

  setBandGain(band: number, gain: number): void {
    this.gains.changeSettings({ [band]: gain });
    this.send(JsonCmd.setEq(Object.values(this.gains.values)));
  }

  resetEq(): void {
    this.gains.clearChanges();
    this.gains.applyReport(flatGains);
    this.send(JsonCmd.resetEq());
  }
}
