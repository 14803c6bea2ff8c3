/**
 * The state and the commands of a speaker that uses binary frames: source, loop mode, effect and settings. The
 * speaker's screen and the test console share them.
 */
import { type Screen, observableState } from '../../../navigation/Screen';
import { isAtLeastVersion } from '../../kit/firmware/firmware';
import type { BluetoothLink } from '../../kit/link/BluetoothLink';
import { textRules, TextSetting } from '../TextSetting';
import { parseFrame, type ParsedFrame } from './incoming';
import { frames, newerCommands, appendChecksum } from './outgoing';

/** The pause between a tap and its command, and between two commands, in ms. This timing is known to work. */
export const commandDelay = 300;

export interface PanelOptions {
  /** Makes `sendCommand` send without waiting for `commandDelay`. */
  sendImmediately?: boolean;
  /** Runs when the speaker's reply can't be read. */
  onReadFailed: () => void;
}

export class FramePanel {
  readonly state = observableState({
    /** The source, as a code of `SOURCE_OPTIONS`. This and the other texts are empty until the speaker reports them. */
    boFangMoShi: '',
    /** The state of the player. `statusCodes.playing` while a track is playing. */
    boFangZhuangTai: '',
    /** The loop mode, as a code of `LOOP_OPTIONS`. */
    xunHuanMoShi: '',
    /** The sound effect, as a code of `EFFECT_OPTIONS`. */
    yinXiao: '',
    /** The volume, from 0 to 30. */
    yinliangji: undefined as number | undefined,
    /**
     * Whether the prompt tone is on. `undefined` until the speaker reports it: the speaker can only toggle this setting
     * and the next one, so their state must be known first.
     */
    tishiyin: undefined as boolean | undefined,
    /** Whether the speaker asks for its Bluetooth password. */
    lanyamima: undefined as boolean | undefined,
    /** The firmware version. Old firmware never reports it. */
    dangQianBanBen: '',
  });
  /** The Bluetooth name. */
  readonly lanyaName: TextSetting;
  /** The Bluetooth password. */
  readonly lanyaMiMaValue: TextSetting;

  constructor(
    screen: Screen,
    private readonly link: BluetoothLink,
    private readonly options: PanelOptions,
  ) {
    this.lanyaName = new TextSetting(screen, textRules.name, name => this.sendCommand(frames.setName(name)));
    this.lanyaMiMaValue = new TextSetting(screen, textRules.password, digits =>
      this.sendCommand(frames.setPassword(digits)),
    );
  }

  hasVersion(): boolean {
    return this.state.dangQianBanBen !== '';
  }

  /** Whether the firmware supports the equalizer and the track list. */
  isNewFirmware(): boolean {
    return isAtLeastVersion(this.state.dangQianBanBen, 'V1.2.2');
  }

  applyFrame({ status, settings, dangQianBanBen, lanyaName, lanyaMiMaValue }: ParsedFrame): void {
    Object.assign(this.state, status, settings);
    if (dangQianBanBen) this.state.dangQianBanBen = dangQianBanBen;
    this.lanyaName.applyReport(lanyaName);
    this.lanyaMiMaValue.applyReport(lanyaMiMaValue);
  }

  /** Sends a frame. Old firmware doesn't notify its replies, so they are read while no version is known. */
  write(frame: string): void {
    const bytes = this.link.module.hexStrToBinaryToBase64(appendChecksum(frame));
    const onWritten = () => {
      if (!this.hasVersion()) void this.readValue();
    };
    this.link.writeBase64(bytes).then(onWritten, () => undefined);
  }

  /** Sends a frame after `commandDelay`. */
  writeLater(frame: string): void {
    this.link.delayCommand(commandDelay, () => this.write(frame));
  }

  /** Reads the reply to the last command, and applies it. */
  private async readValue(): Promise<void> {
    const hex = await this.link.read();
    if (hex === undefined) this.options.onReadFailed();
    else this.applyFrame(parseFrame(hex, 'read') ?? {});
  }

  /** Sends the command of a tap: after `commandDelay`, or at once with the option `sendImmediately`. */
  sendCommand(frame: string): void {
    if (this.options.sendImmediately) this.write(frame);
    else this.writeLater(frame);
  }

  /**
   * Toggles a setting. The speaker doesn't reply to this command, so the app queries all settings afterwards. Their
   * report changes the switch on the screen.
   */
  toggleSetting(frame: typeof newerCommands.togglePromptTone | typeof newerCommands.togglePassword): void {
    this.write(frame);
    this.writeLater(newerCommands.querySettings);
  }
}
