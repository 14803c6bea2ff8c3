/** Inching: a relay that is switched on opens again by itself after the hold time. The setting as its dialog edits it. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import type { DeviceLink } from '../link/DeviceLink';
import { numberOf } from '../readings/numberOf';
import { Draft } from './Draft';
import { clampDigits } from './numberText';

export class Inching {
  readonly state = observableState({ isShowZiSuo: false });
  readonly form = new Draft({
    /** Whether inching is on; nothing until the device has told. */
    jiDianQiZiSuoZhuangTai: undefined as boolean | undefined,
    /** The hold time: minutes and seconds, as typed. */
    baoChiShiJianFen: '',
    baoChiShiJian: '',
  });
  /** The hold time that has gone out, or 0 for "off", until the device tells the same. */
  private sentSeconds?: number;

  constructor(
    private readonly screen: Screen,
    /** Asks the device for its setting. */
    private readonly getJiDianQiZiSuo: () => void,
  ) {
    // The open dialog's question may have been lost with the line.
    screen.onFirstShown(() => screen.listen('mqttChongLian', () => this.state.isShowZiSuo && getJiDianQiZiSuo()));
  }

  open(): void {
    this.sentSeconds = undefined;
    this.form.clearChanges();
    this.state.isShowZiSuo = true;
    this.getJiDianQiZiSuo();
  }

  close(): void {
    this.state.isShowZiSuo = false;
    this.form.clearChanges();
  }

  setMinutes(text: string): void {
    this.form.change({ ...this.holdTime, baoChiShiJianFen: clampDigits(text, '0', '59') });
  }

  /** Without minutes there must be a second at least. */
  setSeconds(text: string): void {
    const min = numberOf(this.holdTime.baoChiShiJianFen) > 0 ? '0' : '1';
    this.form.change({ ...this.holdTime, baoChiShiJian: clampDigits(text, min, '59') });
  }

  protected get holdTime() {
    const { baoChiShiJianFen, baoChiShiJian } = this.form.values;
    return { baoChiShiJianFen, baoChiShiJian };
  }

  /** As the devices write it, with the time also while its fields are hidden; what is no number there counts as nothing. */
  get setting() {
    const { baoChiShiJianFen, baoChiShiJian } = this.holdTime;
    const seconds = Math.trunc((numberOf(baoChiShiJianFen) || 0) * 60 + (numberOf(baoChiShiJian) || 0));
    return { mode: this.form.values.jiDianQiZiSuoZhuangTai ? 1 : 0, seconds };
  }

  /** "Confirm", with what covers the page. A hold time of 0 is refused, also when inching was only switched off. */
  save(link: DeviceLink, showOverlay: () => void, send: (mode: number, seconds: number) => void): void {
    const { mode, seconds } = this.setting;
    this.close();
    if (!seconds) return this.screen.toast(t('SC1000205'));
    showOverlay();
    link.command(() => {
      this.sentSeconds = mode * seconds;
      send(mode, seconds);
    });
  }

  /** A report may have been under way before the save, which may have been lost or missed. */
  applyReport(mode: unknown, seconds: unknown): void {
    const totalSeconds = numberOf(seconds) || 0;
    const isOn = numberOf(mode) !== 0;
    this.form.applyReport({
      jiDianQiZiSuoZhuangTai: isOn,
      baoChiShiJianFen: String(Math.floor(totalSeconds / 60)),
      baoChiShiJian: String(totalSeconds % 60),
    });
    if (this.sentSeconds !== (isOn ? totalSeconds : 0)) return;
    this.sentSeconds = undefined;
    this.onSaved();
  }

  protected onSaved(): void {
    this.screen.toast(t('SC1000206'));
  }
}
