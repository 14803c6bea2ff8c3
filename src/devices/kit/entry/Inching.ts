/** Inching: a relay that is switched on opens again by itself after the hold time. The setting as its dialog edits it. */
import { type Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { mqttClient } from '../../../shell/links/mqtt';
import { numberOf } from '../readings/numberOf';
import { within } from './typed';

export class Inching {
  readonly state = watched({
    isShowZiSuo: false,
    /** Whether inching is on; nothing until the device has told. */
    jiDianQiZiSuoZhuangTai: undefined as boolean | undefined,
    /** The hold time: minutes and seconds, as typed. */
    baoChiShiJianFen: '',
    baoChiShiJian: '',
  });
  /** What has gone out, and on which connection, until the device tells the same. */
  private sent?: { mode: 0 | 1; seconds: number; connection: number };

  constructor(
    private readonly screen: Screen,
    /** Asks the device for its setting. */
    private readonly getJiDianQiZiSuo: () => void,
  ) {}

  open(): void {
    this.sent = undefined;
    this.state.isShowZiSuo = true;
    this.getJiDianQiZiSuo();
  }

  setFen(text: string): void {
    this.state.baoChiShiJianFen = within(text, '0', '59');
  }

  /** Without minutes there must be a second at least. */
  setMiao(text: string): void {
    this.state.baoChiShiJian = within(text, numberOf(this.state.baoChiShiJianFen) > 0 ? '0' : '1', '59');
  }

  /** In seconds, also while the fields are hidden; what is no number counts as nothing. */
  get holdTime(): number {
    const { baoChiShiJianFen, baoChiShiJian } = this.state;
    return Math.trunc((numberOf(baoChiShiJianFen) || 0) * 60 + (numberOf(baoChiShiJian) || 0));
  }

  /** As the devices write it. */
  get mode(): 0 | 1 {
    return this.state.jiDianQiZiSuoZhuangTai ? 1 : 0;
  }

  /** A hold time of 0 is refused, also when inching was only switched off. */
  accepts(holdTime: number): boolean {
    if (holdTime > 0) return true;
    this.state.isShowZiSuo = false;
    this.screen.toast(t('SC1000205'));
    return false;
  }

  /** The setting has gone out. */
  saved(seconds: number): void {
    this.state.isShowZiSuo = false;
    this.sent = { mode: this.mode, seconds, connection: mqttClient.connection };
  }

  /** A report may have been under way before the save, which may have been lost or missed. */
  reported(mode: unknown, seconds: unknown): void {
    const total = numberOf(seconds) || 0;
    Object.assign(this.state, {
      jiDianQiZiSuoZhuangTai: numberOf(mode) !== 0,
      baoChiShiJianFen: String(Math.floor(total / 60)),
      baoChiShiJian: String(total % 60),
    });
    const { sent } = this;
    if (!sent || sent.mode !== this.mode || (sent.mode && sent.seconds !== total)) return;
    this.sent = undefined;
    if (sent.connection === mqttClient.connection) this.screen.toast(t('SC1000206'));
  }
}
