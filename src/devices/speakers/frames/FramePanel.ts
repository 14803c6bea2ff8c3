/** What a speaker has told in frames, and the controls for sources, loop modes, effects and settings, over any link. */
import { type Screen, watched } from '../../../navigation/Screen';
import type { BluetoothLink } from '../../kit/line/BluetoothLink';
import { kinds, TextSetting } from '../TextSetting';
import { readFrame, type Told } from './incoming';
import { frames, heads, withSum } from './outgoing';

/** What the speakers are used to between a tap and its frame, and between two frames. */
export const pause = 300;

export interface PanelPlan {
  /** Chips and Set buttons write without the pause. */
  atOnce?: boolean;
  readFailed: () => void;
}

export class FramePanel {
  readonly state = watched({
    boFangMoShi: '',
    boFangZhuangTai: '',
    xunHuanMoShi: '',
    yinXiao: '',
    yinliangji: undefined as number | undefined,
    /** These two only turn round: nothing until the speaker has told them. */
    tishiyin: undefined as boolean | undefined,
    lanyamima: undefined as boolean | undefined,
    dangQianBanBen: '',
  });
  readonly lanyaName: TextSetting;
  readonly lanyaMiMaValue: TextSetting;

  constructor(
    screen: Screen,
    private readonly link: BluetoothLink,
    private readonly plan: PanelPlan,
  ) {
    this.lanyaName = new TextSetting(screen, kinds.name, name => this.command(frames.name(name)));
    this.lanyaMiMaValue = new TextSetting(screen, kinds.password, digits => this.command(frames.password(digits)));
  }

  hasVersion(): boolean {
    return this.state.dangQianBanBen !== '';
  }

  /** It has the equaliser and the track list. Versions compare as texts. */
  isNewFirmware(): boolean {
    return this.state.dangQianBanBen >= 'V1.2.2';
  }

  take({ status, settings, dangQianBanBen, lanyaName, lanyaMiMaValue }: Told): void {
    Object.assign(this.state, status, settings, dangQianBanBen && { dangQianBanBen });
    this.lanyaName.told(lanyaName);
    this.lanyaMiMaValue.told(lanyaMiMaValue);
  }

  /** Old firmware notifies nothing: until a version is known, each answer is fetched. */
  write(frame: string): void {
    this.link.writeValue(this.link.module.hexStrToBinaryToBase64(withSum(frame))).then(
      () => (this.hasVersion() ? undefined : this.readValue()),
      () => undefined,
    );
  }

  writeLater(frame: string): void {
    this.link.orderPause(pause, () => this.write(frame));
  }

  private async readValue(): Promise<void> {
    const hex = await this.link.read();
    if (hex === undefined) this.plan.readFailed();
    else this.take(readFrame(hex, 'read') ?? {});
  }

  command(frame: string): void {
    if (this.plan.atOnce) this.write(frame);
    else this.writeLater(frame);
  }

  /** The speaker does not answer it: the switch moves with the settings that are asked for afterwards. */
  toggle(frame: typeof heads.togglePromptTone | typeof heads.togglePassword): void {
    this.write(frame);
    this.writeLater(heads.askSettings);
  }
}
