/** A speaker that speaks in binary frames: it is connected, proves that it is one of the family, and is remembered. */
import { Screen, observableState } from '../../../navigation/Screen';
import { BluetoothManager } from '../../../shell/links/BleModule';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { Draft } from '../../kit/entry/Draft';
import { BluetoothLink } from '../../kit/link/BluetoothLink';
import { saveBlueDevice } from '../../kit/phone/storedSpeakers';
import { alertUnreachable, type SpeakerParams } from '../alertUnreachable';
import { FramePanel, commandDelay } from './FramePanel';
import { parseFrame } from './incoming';
import { frames, newerCommands, randomNum, tokenV, withChecksum } from './outgoing';
import { UsbTracks } from './UsbTracks';

/** In ms: from the link to the handshake, and from each frame to the next. */
const [handshakeDelay, queryDelay] = [1000, 1200];
const firstQueries = [newerCommands.queryVersion, newerCommands.querySettings, newerCommands.queryName];

export class YinXiangControl extends Screen<SpeakerParams> {
  readonly lianJieMAC = this.params.lianJieMAC ?? '';
  readonly deviceName = this.params.deviceName ?? '';
  readonly state = observableState({
    isConnected: false,
    isZhiJieLianJieZhong: true,
    /** Time enough has gone by for the version, which old firmware never tells. */
    isVersionOverdue: false,
    /** The equaliser's sheet is open. */
    junHengQiDaKai: false,
  });
  private readonly link = new BluetoothLink(this, BluetoothManager, error => error && this.disconnect());
  readonly panel = new FramePanel(this, this.link, { onReadFailed: () => this.disconnect() });
  readonly tracks = new UsbTracks(this.link, this.panel);
  /** By band. They go out together: one that was moved stands against the answers to earlier moves. */
  readonly gains = new Draft<Record<number, number>>([]);
  /** A move of a band goes out later than a reset, and must not undo the one that came after it. */
  private resetCount = 0;

  protected override onOpen(): void {
    if (this.lianJieMAC) return void this.zhiLianSheBei();
    this.state.isZhiJieLianJieZhong = false;
    this.navigation.close();
  }

  protected override onClose(): void {
    emit('refSheBeiFenLei');
  }

  // The link

  private async zhiLianSheBei(): Promise<void> {
    const { link, panel } = this;
    const failure = await link.connect(this.lianJieMAC);
    Object.assign(this.state, { isZhiJieLianJieZhong: false, isConnected: !failure });
    if (failure) return alertUnreachable(this);
    const name = BluetoothManager.peripheral?.name ?? null;
    link.monitor(value => this.onNotification(value));
    link.timeout(handshakeDelay + queryDelay + 1000, () => (this.state.isVersionOverdue = !panel.hasVersion()));
    void this.sendFirstQueries(name);
  }

  /**
   * The speaker has one place for all its answers. So each frame waits for the one before: a phone that was put away comes
   * back late for all of them, and the handshake would read what another has brought.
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

  private async woShou(name: string | null): Promise<void> {
    const { link, panel } = this;
    if (!(await link.whileLinked(link.write(withChecksum(frames.handshake(randomNum)))))) return this.disconnect();
    await new Promise<void>(resolve => link.runAfter(500, resolve));
    const frame = parseFrame((await link.read()) ?? '', 'handshake');
    if (!frame?.handshakeAnswer) return this.disconnect();
    panel.applyFrame(frame);
    panel.state.yinliangji = frame.handshakeAnswer.yinliangji;
    if (frame.handshakeAnswer.token === tokenV(randomNum)) void saveBlueDevice(this.lianJieMAC, name);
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
    if (frame.isChangeConfirmed) this.toast(t('LANYA修改成功'));
    if (frame.eqValue) this.gains.applyReport(frame.eqValue);
    this.tracks.onNotification(hex, frame);
  }

  disconnect(): void {
    if (!this.state.isConnected) return;
    this.state.isConnected = false;
    this.link.disconnect();
    this.navigation.close();
  }

  // The controls beside the panel's

  setVolume(volume: number): void {
    this.panel.state.yinliangji = volume;
    this.panel.writeLater(frames.volume(volume));
    this.panel.writeLater(newerCommands.querySettings);
  }

  openEqualizer(): void {
    this.link.delayCommand(commandDelay, () => {
      this.panel.write(newerCommands.openEqualizer);
      this.gains.clearChanges();
      this.state.junHengQiDaKai = true;
    });
  }

  changeEQ(band: number, gain: number): void {
    this.gains.change({ [band]: gain });
    const [{ changes }, { resetCount }] = [this.gains, this];
    // The others as they are then: a reset may just have been answered.
    const createGainsFrame = () => frames.gains(Object.values(Object.assign({ ...this.gains.reported }, changes)));
    this.link.delayCommand(1000, () => resetCount === this.resetCount && this.panel.write(createGainsFrame()));
  }

  /** The sliders wait for the speaker's answer. */
  resetEQ(): void {
    this.resetCount++;
    this.gains.applyReport(this.gains.values);
    this.gains.clearChanges();
    this.panel.writeLater(frames.gains([]));
  }
}
