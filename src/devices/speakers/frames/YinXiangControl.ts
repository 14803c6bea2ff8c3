/** A speaker that speaks in binary frames: it is connected, proves that it is one of the family, and is remembered. */
import { Screen, watched } from '../../../navigation/Screen';
import { BluetoothManager } from '../../../shell/links/ble';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { Draft } from '../../kit/entry/Draft';
import { BluetoothLink } from '../../kit/line/BluetoothLink';
import { saveBlueDevice } from '../../kit/phone/storedSpeakers';
import { alertUnreachable, type SpeakerParams } from '../opening';
import { FramePanel, pause } from './FramePanel';
import { readFrame } from './incoming';
import { frames, heads, randomNum, tokenV, withSum } from './outgoing';
import { UsbTracks } from './UsbTracks';

/** In ms: from the link to the handshake, and from each frame to the next. */
const [handshakeAfter, queryAfter] = [1000, 1200];
const firstQueries = [heads.askVersion, heads.askSettings, heads.askName];

export class YinXiangControl extends Screen<SpeakerParams> {
  readonly lianJieMAC = this.params.lianJieMAC ?? '';
  readonly deviceName = this.params.deviceName ?? '';
  readonly state = watched({
    isConnected: false,
    isZhiJieLianJieZhong: true,
    /** Time enough has gone by for the version, which old firmware never tells. */
    isOld: false,
    /** The equaliser's sheet is open. */
    junHengQiDaKai: false,
  });
  private readonly link = new BluetoothLink(this, BluetoothManager, error => error && this.disconnect());
  readonly panel = new FramePanel(this, this.link, { readFailed: () => this.disconnect() });
  readonly tracks = new UsbTracks(this.link, this.panel);
  /** By band. They go out together: one that was moved stands against the answers to earlier moves. */
  readonly gains = new Draft<Record<number, number>>([]);
  /** A move of a band goes out later than a reset, and must not undo the one that came after it. */
  private resets = 0;

  protected override open(): void {
    if (this.lianJieMAC) return void this.zhiLianSheBei();
    this.state.isZhiJieLianJieZhong = false;
    this.place.close();
  }

  protected override close(): void {
    emit('refSheBeiFenLei');
  }

  // The link

  private async zhiLianSheBei(): Promise<void> {
    const { link, panel } = this;
    const failure = await link.connect(this.lianJieMAC);
    Object.assign(this.state, { isZhiJieLianJieZhong: false, isConnected: !failure });
    if (failure) return alertUnreachable(this);
    const name = BluetoothManager.peripheral?.name ?? null;
    link.monitor(value => this.hear(value));
    link.limit(handshakeAfter + queryAfter + 1000, () => (this.state.isOld = !panel.hasVersion()));
    void this.askFirst(name);
  }

  /**
   * The speaker has one place for all its answers. So each frame waits for the one before: a phone that was put away comes
   * back late for all of them, and the handshake would read what another has brought.
   */
  private async askFirst(name: string | null): Promise<void> {
    const wait = (ms: number) => new Promise<void>(resolve => void this.link.later(ms, resolve));
    await wait(handshakeAfter);
    const shaken = this.woShou(name);
    for (const query of firstQueries) {
      await Promise.all([wait(queryAfter), shaken]);
      this.panel.write(query);
    }
  }

  private async woShou(name: string | null): Promise<void> {
    const { link, panel } = this;
    if (!(await link.whileLinked(link.write(withSum(frames.handshake(randomNum)))))) return this.disconnect();
    await new Promise<void>(resolve => link.later(500, resolve));
    const told = readFrame((await link.read()) ?? '', 'handshake');
    if (!told?.answer) return this.disconnect();
    panel.take(told);
    panel.state.yinliangji = told.answer.yinliangji;
    if (told.answer.token === tokenV(randomNum)) void saveBlueDevice(this.lianJieMAC, name);
    else this.disconnect();
  }

  private hear(value: string | Error): void {
    if (value instanceof Error) return console.log('monitor fail:', value);
    const { panel } = this;
    const hex = BluetoothManager.bytes2Str(BluetoothManager.base64to2(value));
    const told = readFrame(hex, 'notified');
    if (!told) return;
    panel.take(told);
    if (told.dangQianBanBen && panel.isNewFirmware()) panel.writeLater(heads.followUp);
    if (told.applied) this.toast(t('LANYA修改成功'));
    if (told.eqValue) this.gains.reported(told.eqValue);
    this.tracks.hear(hex, told);
  }

  disconnect(): void {
    if (!this.state.isConnected) return;
    this.state.isConnected = false;
    this.link.disconnect();
    this.place.close();
  }

  // The controls beside the panel's

  setVolume(volume: number): void {
    this.panel.state.yinliangji = volume;
    this.panel.writeLater(frames.volume(volume));
    this.panel.writeLater(heads.askSettings);
  }

  openEqualizer(): void {
    this.link.orderPause(pause, () => {
      this.panel.write(heads.openEqualizer);
      this.gains.drop();
      this.state.junHengQiDaKai = true;
    });
  }

  changeEQ(band: number, gain: number): void {
    this.gains.change({ [band]: gain });
    const [{ changes }, { resets }] = [this.gains, this];
    // The others as they are then: a reset may just have been answered.
    const frame = () => frames.gains(Object.values(Object.assign({ ...this.gains.told }, changes)));
    this.link.orderPause(1000, () => resets === this.resets && this.panel.write(frame()));
  }

  /** The sliders wait for the speaker's answer. */
  resetEQ(): void {
    this.resets++;
    this.gains.reported(this.gains.shown);
    this.gains.drop();
    this.panel.writeLater(frames.gains([]));
  }
}
