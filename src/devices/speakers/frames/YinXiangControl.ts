/**
 * The screen of a speaker that uses binary frames. It connects to the speaker, checks by a handshake that the app
 * supports it, and stores it for the device list.
 */
import { Screen, observableState } from '../../../navigation/Screen';
import { BluetoothManager } from '../../../shell/links/BleModule';
import { reloadDeviceList } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { Draft } from '../../kit/entry/Draft';
import { BluetoothLink } from '../../kit/link/BluetoothLink';
import { renameStoredSpeaker, saveBlueDevice } from '../../kit/phone/storedSpeakers';
import { alertUnreachable, type SpeakerParams } from '../alertUnreachable';
import { FramePanel, commandDelay } from './FramePanel';
import { parseFrame } from './incoming';
import { frames, newerCommands, randomNum, tokenV, appendChecksum } from './outgoing';
import { UsbTracks } from './UsbTracks';

/** The pause between the connection and the handshake, in ms. */
const handshakeDelay = 1000;
/** The pause between the handshake and reading its reply, in ms. */
const handshakeReplyDelay = 500;
/** The pause before each query, in ms. */
const queryDelay = 1200;
/** The version should arrive within this time after the connection, in ms. */
const versionTimeout = handshakeDelay + queryDelay + 1000;
const firstQueries = [newerCommands.queryVersion, newerCommands.querySettings, newerCommands.queryName];

export class YinXiangControl extends Screen<SpeakerParams> {
  /** "MAC to connect to": the speaker's Bluetooth ID. */
  readonly lianJieMAC = this.params.lianJieMAC ?? '';
  readonly deviceName = this.params.deviceName ?? '';
  readonly state = observableState({
    isConnected: false,
    /** Whether the app is connecting to the speaker. */
    isZhiJieLianJieZhong: true,
    /** Whether the speaker should have reported its version by now. Old firmware never does. */
    isVersionOverdue: false,
    /** Whether the sheet with the equalizer is open. */
    junHengQiDaKai: false,
  });
  private readonly link = new BluetoothLink(this, BluetoothManager, error => {
    const isLost = error !== undefined;
    if (isLost) this.disconnect();
  });
  readonly panel = new FramePanel(this, this.link, { onReadFailed: () => this.disconnect() });
  readonly tracks = new UsbTracks(this.link, this.panel);
  /**
   * The gains of the equalizer by band, in dB. Each command contains all bands, so a reply to an earlier command must
   * not replace a band that the user has changed since.
   */
  readonly gains = new Draft<Record<number, number>>([]);
  /** The number of equalizer resets so far. A band's change is sent with a delay, and a reset meanwhile cancels it. */
  private resetCount = 0;

  protected override onOpen(): void {
    if (this.lianJieMAC) {
      void this.zhiLianSheBei();
      return;
    }
    this.state.isZhiJieLianJieZhong = false;
    this.navigation.close();
  }

  protected override onClose(): void {
    reloadDeviceList();
  }

  // Connection

  /** "Connect directly to the device": connects without a search, then sends the handshake and the first queries. */
  private async zhiLianSheBei(): Promise<void> {
    const { link, panel } = this;
    const failure = await link.connect(this.lianJieMAC);
    Object.assign(this.state, { isZhiJieLianJieZhong: false, isConnected: !failure });
    if (failure) return alertUnreachable(this);
    const name = BluetoothManager.peripheral?.name ?? null;
    link.monitor(value => this.onNotification(value));
    link.startTimeout(versionTimeout, () => (this.state.isVersionOverdue = !panel.hasVersion()));
    void this.sendFirstQueries(name);
  }

  /**
   * Sends the handshake, and then one query after the other. The speaker keeps only its last reply, so the app must
   * read the reply to the handshake before it sends a query. Independent timers don't guarantee this: after the app was
   * in the background, all of them may be due at once.
   */
  private async sendFirstQueries(name: string | null): Promise<void> {
    const wait = (ms: number) => new Promise<void>(resolve => void this.link.runAfter(ms, resolve));
    await wait(handshakeDelay);
    const handshake = this.woShou(name);
    for (const query of firstQueries) {
      await Promise.all([wait(queryDelay), handshake]);
      this.panel.write(query);
    }
  }

  /**
   * Sends the handshake ("wo shou"). If the speaker replies with the right token, stores it for the device list.
   * Otherwise, disconnects.
   */
  private async woShou(name: string | null): Promise<void> {
    const { link, panel } = this;
    const request = appendChecksum(frames.startHandshake(randomNum));
    const isWritten = await link.resolveIfStillConnected(link.write(request));
    if (!isWritten) return this.disconnect();
    await new Promise<void>(resolve => link.runAfter(handshakeReplyDelay, resolve));
    const reply = await link.read();
    const frame = parseFrame(reply ?? '', 'handshake');
    if (!frame?.handshakeAnswer) return this.disconnect();
    const { token, yinliangji } = frame.handshakeAnswer;
    panel.applyFrame(frame);
    panel.state.yinliangji = yinliangji;
    const isSupported = token === tokenV(randomNum);
    if (isSupported) void saveBlueDevice(this.lianJieMAC, name);
    else this.disconnect();
  }

  private onNotification(value: string | Error): void {
    if (value instanceof Error) return console.log('monitor fail:', value);
    const { panel } = this;
    const hex = BluetoothManager.bytes2Str(BluetoothManager.base64to2(value));
    const frame = parseFrame(hex, 'notified');
    if (!frame) return;
    panel.applyFrame(frame);
    if (frame.dangQianBanBen && panel.isNewFirmware()) panel.writeLater(newerCommands.followUpQuery);
    if (frame.isChangeConfirmed) {
      this.toast(t('LANYA修改成功'));
      if (frame.lanyaName) void renameStoredSpeaker(this.lianJieMAC, frame.lanyaName);
    }
    if (frame.eqValue) this.gains.applyReport(frame.eqValue);
    this.tracks.onNotification(hex, frame);
  }

  /** Ends the connection and closes the screen. */
  disconnect(): void {
    if (!this.state.isConnected) return;
    this.state.isConnected = false;
    this.link.disconnect();
    this.navigation.close();
  }

  // Volume and equalizer

  setVolume(volume: number): void {
    this.panel.state.yinliangji = volume;
    this.panel.writeLater(frames.setVolume(volume));
    this.panel.writeLater(newerCommands.querySettings);
  }

  openEqualizer(): void {
    this.link.delayCommand(commandDelay, () => {
      this.panel.write(newerCommands.openEqualizer);
      this.gains.clearChanges();
      this.state.junHengQiDaKai = true;
    });
  }

  /** Changes one band of the equalizer. Sends the gains one second later, unless the user resets them meanwhile. */
  changeEQ(band: number, gain: number): void {
    this.gains.changeSettings({ [band]: gain });
    const { changes } = this.gains;
    const { resetCount } = this;
    this.link.delayCommand(1000, () => {
      const isCancelled = resetCount !== this.resetCount;
      if (isCancelled) return;
      // Read the other bands only now, because the reply to an earlier reset may have arrived since.
      const gains = Object.assign({ ...this.gains.reported }, changes);
      this.panel.write(frames.setGains(Object.values(gains)));
    });
  }

  /** The sliders keep their positions until the speaker reports the new gains. */
  resetEQ(): void {
    this.resetCount++;
    this.gains.applyReport(this.gains.values);
    this.gains.clearChanges();
    // Missing gains are sent as 0.
    this.panel.writeLater(frames.setGains([]));
  }
}
