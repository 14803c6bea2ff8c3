/** What a speaker has told in frames, and the controls for sources, loop modes, effects and settings, over any link. */
import { type Screen, observableState } from '../../../navigation/Screen';
import type { BluetoothLink } from '../../kit/link/BluetoothLink';
import { textRules, TextSetting } from '../TextSetting';
import { parseFrame, type ParsedFrame } from './incoming';
import { frames, newerCommands, withChecksum } from './outgoing';

/** What the speakers are used to between a tap and its frame, and between two frames. */
export const commandDelay = 300;

export interface PanelOptions {
  /** Chips and Set buttons write without the pause. */
  sendImmediately?: boolean;
  onReadFailed: () => void;
}

export class FramePanel {
  readonly state = observableState({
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
    private readonly options: PanelOptions,
  ) {
    this.lanyaName = new TextSetting(screen, textRules.name, name => this.sendCommand(frames.name(name)));
    this.lanyaMiMaValue = new TextSetting(screen, textRules.password, digits =>
      this.sendCommand(frames.password(digits)),
    );
  }

  hasVersion(): boolean {
    return this.state.dangQianBanBen !== '';
  }

  /** It has the equaliser and the track list. Versions compare as texts. */
  isNewFirmware(): boolean {
    return this.state.dangQianBanBen >= 'V1.2.2';
  }

  applyFrame({ status, settings, dangQianBanBen, lanyaName, lanyaMiMaValue }: ParsedFrame): void {
    Object.assign(this.state, status, settings, dangQianBanBen && { dangQianBanBen });
    this.lanyaName.applyReport(lanyaName);
    this.lanyaMiMaValue.applyReport(lanyaMiMaValue);
  }

  /** Old firmware notifies nothing: until a version is known, each answer is fetched. */
  write(frame: string): void {
    this.link.writeValue(this.link.module.hexStrToBinaryToBase64(withChecksum(frame))).then(
      () => (this.hasVersion() ? undefined : this.readValue()),
      () => undefined,
    );
  }

  writeLater(frame: string): void {
    this.link.delayCommand(commandDelay, () => this.write(frame));
  }

  private async readValue(): Promise<void> {
    const hex = await this.link.read();
    if (hex === undefined) this.options.onReadFailed();
    else this.applyFrame(parseFrame(hex, 'read') ?? {});
  }

  sendCommand(frame: string): void {
    if (this.options.sendImmediately) this.write(frame);
    else this.writeLater(frame);
  }

  /** The speaker does not answer it: the switch moves with the settings that are asked for afterwards. */
  toggleSetting(frame: typeof newerCommands.togglePromptTone | typeof newerCommands.togglePassword): void {
    this.write(frame);
    this.writeLater(newerCommands.querySettings);
  }
}
