/** Inching: a relay that is switched on opens again by itself after the hold time. The setting as its dialog edits it. */
import { type Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { mqttClient } from '../../../shell/links/mqtt';
import { numberOf } from '../readings/numberOf';
import { Draft } from './Draft';
import { within } from './typed';

/** As the devices write it. */
export interface InchingSetting {
  mode: 0 | 1;
  seconds: number;
}

export class Inching {
  readonly state = watched({ isShowZiSuo: false });
  readonly form = new Draft({
    /** Whether inching is on; nothing until the device has told. */
    jiDianQiZiSuoZhuangTai: undefined as boolean | undefined,
    /** The hold time: minutes and seconds, as typed. */
    baoChiShiJianFen: '',
    baoChiShiJian: '',
  });
  /** What has gone out, and on which connection, until the device tells the same. */
  private sent?: InchingSetting & { connection: number };
  /** The open dialog's question has gone out, and may have been lost with the line. */
  private isAsked = false;

  constructor(
    private readonly screen: Screen,
    /** Asks the device for its setting. */
    private readonly getJiDianQiZiSuo: () => void,
  ) {
    screen.whenShown(() => screen.listen('mqttChongLian', () => this.isAsked && getJiDianQiZiSuo()));
  }

  open(): void {
    this.sent = undefined;
    this.form.drop();
    this.state.isShowZiSuo = true;
    this.isAsked = mqttClient.isConnected();
    this.getJiDianQiZiSuo();
  }

  close(): void {
    this.state.isShowZiSuo = this.isAsked = false;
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

  /** What "Confirm" sends, with the time also while its fields are hidden; what is no number there counts as nothing. */
  get setting(): InchingSetting {
    const { baoChiShiJianFen, baoChiShiJian } = this.times;
    const seconds = Math.trunc((numberOf(baoChiShiJianFen) || 0) * 60 + (numberOf(baoChiShiJian) || 0));
    return { mode: this.form.shown.jiDianQiZiSuoZhuangTai ? 1 : 0, seconds };
  }

  /** A hold time of 0 is refused, also when inching was only switched off. */
  accepts({ seconds }: InchingSetting): boolean {
    if (seconds > 0) return true;
    this.close();
    this.screen.toast(t('SC1000205'));
    return false;
  }

  /** The setting has gone out. */
  saved(setting: InchingSetting): void {
    this.close();
    this.sent = { ...setting, connection: mqttClient.connection };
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
    const { sent } = this;
    if (!sent || Boolean(sent.mode) !== isOn || (isOn && sent.seconds !== total)) return;
    this.sent = undefined;
    if (sent.connection === mqttClient.connection) this.screen.toast(t('SC1000206'));
  }
}
