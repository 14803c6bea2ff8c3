/** Inching: a relay that is switched on opens again by itself after the hold time. The setting as its dialog edits it. */
import { type Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import type { DeviceLink } from '../line/DeviceLink';
import { numberOf } from '../readings/numberOf';
import { Draft } from './Draft';
import { within } from './typed';

export class Inching {
  readonly state = watched({ isShowZiSuo: false });
  readonly form = new Draft({
    /** Whether inching is on; nothing until the device has told. */
    jiDianQiZiSuoZhuangTai: undefined as boolean | undefined,
    /** The hold time: minutes and seconds, as typed. */
    baoChiShiJianFen: '',
    baoChiShiJian: '',
  });
  /** The hold time that has gone out, or 0 for "off", until the device tells the same. */
  private sent?: number;

  constructor(
    private readonly screen: Screen,
    /** Asks the device for its setting. */
    private readonly getJiDianQiZiSuo: () => void,
  ) {
    // The open dialog's question may have been lost with the line.
    screen.whenShown(() => screen.listen('mqttChongLian', () => this.state.isShowZiSuo && getJiDianQiZiSuo()));
  }

  open(): void {
    this.sent = undefined;
    this.form.drop();
    this.state.isShowZiSuo = true;
    this.getJiDianQiZiSuo();
  }

  close(): void {
    this.state.isShowZiSuo = false;
    this.form.drop();
  }

  setFen(text: string): void {
    this.form.change({ ...this.times, baoChiShiJianFen: within(text, '0', '59') });
  }

  /** Without minutes there must be a second at least. */
  setMiao(text: string): void {
    const least = numberOf(this.times.baoChiShiJianFen) > 0 ? '0' : '1';
    this.form.change({ ...this.times, baoChiShiJian: within(text, least, '59') });
  }

  protected get times() {
    const { baoChiShiJianFen, baoChiShiJian } = this.form.shown;
    return { baoChiShiJianFen, baoChiShiJian };
  }

  /** As the devices write it, with the time also while its fields are hidden; what is no number there counts as nothing. */
  get setting() {
    const { baoChiShiJianFen, baoChiShiJian } = this.times;
    const seconds = Math.trunc((numberOf(baoChiShiJianFen) || 0) * 60 + (numberOf(baoChiShiJian) || 0));
    return { mode: this.form.shown.jiDianQiZiSuoZhuangTai ? 1 : 0, seconds };
  }

  /** "Confirm", with what covers the page. A hold time of 0 is refused, also when inching was only switched off. */
  save(link: DeviceLink, cover: () => void, send: (mode: number, seconds: number) => void): void {
    const { mode, seconds } = this.setting;
    this.close();
    if (!seconds) return this.screen.toast(t('SC1000205'));
    cover();
    link.command(() => {
      this.sent = mode * seconds;
      send(mode, seconds);
    });
  }

  /** A report may have been under way before the save, which may have been lost or missed. */
  reported(mode: unknown, seconds: unknown): void {
    const total = numberOf(seconds) || 0;
    const isOn = numberOf(mode) !== 0;
    this.form.reported({
      jiDianQiZiSuoZhuangTai: isOn,
      baoChiShiJianFen: String(Math.floor(total / 60)),
      baoChiShiJian: String(total % 60),
    });
    if (this.sent !== (isOn ? total : 0)) return;
    this.sent = undefined;
    this.isSaved();
  }

  protected isSaved(): void {
    this.screen.toast(t('SC1000206'));
  }
}
