/** The inching setting of a relay, and its dialog. With inching, the relay switches itself off after the hold time. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import type { BusyOverlay } from '../link/BusyOverlay';
import type { BrokerLink } from '../link/BrokerLink';
import { parseNumber } from '../readings/parseNumber';
import { Draft } from './Draft';
import { clampIntegerText } from './numberText';

interface HoldTime {
  /** The minutes of the hold time, as typed. */
  baoChiShiJianFen: string;
  /** The seconds of the hold time, as typed. */
  baoChiShiJian: string;
}

/**
 * Returns the hold time in seconds. An empty field counts as 0 if the other field isn't 0. Returns `NaN` if the hold
 * time is missing, or has decimals, which the devices can't store.
 */
function toSeconds({ baoChiShiJianFen, baoChiShiJian }: HoldTime): number {
  const [minutes, seconds] = [parseNumber(baoChiShiJianFen || 0), parseNumber(baoChiShiJian || 0)];
  if (!Number.isInteger(minutes) || !Number.isInteger(seconds)) return NaN;
  const totalSeconds = minutes * 60 + seconds;
  // Thermostats accept a hold time of 0. But if a field is empty, the hold time is incomplete, not 0.
  const hasEmptyField = !baoChiShiJianFen || !baoChiShiJian;
  return totalSeconds === 0 && hasEmptyField ? NaN : totalSeconds;
}

export class Inching {
  readonly state = observableState({
    /** Whether the dialog is open. */
    isShowZiSuo: false,
  });
  readonly form = new Draft<HoldTime & { jiDianQiZiSuoZhuangTai: boolean | undefined }>({
    /** Whether inching is on. `undefined` until the device reports it. */
    jiDianQiZiSuoZhuangTai: undefined,
    baoChiShiJianFen: '',
    baoChiShiJian: '',
  });
  /** The hold time that was sent, or 0 if inching was switched off. `undefined` once the device has stored it. */
  private sentSeconds?: number;

  constructor(
    private readonly screen: Screen,
    /** Queries the inching setting of the device. */
    protected readonly getJiDianQiZiSuo: () => void,
  ) {
    // The query of the open dialog may have been lost with the connection.
    screen.onFirstShown(() =>
      screen.listen('mqttChongLian', () => {
        if (this.state.isShowZiSuo) getJiDianQiZiSuo();
      }),
    );
  }

  /** Opens the dialog, and queries the setting. Until the reply, the dialog shows the last reported setting. */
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
    this.form.changeSettings({ ...this.holdTime, baoChiShiJianFen: clampIntegerText(text, '0', '59') });
  }

  /** Without minutes, the hold time must be at least one second. */
  setSeconds(text: string): void {
    const min = parseNumber(this.holdTime.baoChiShiJianFen) > 0 ? '0' : '1';
    this.form.changeSettings({ ...this.holdTime, baoChiShiJian: clampIntegerText(text, min, '59') });
  }

  protected get holdTime() {
    const { baoChiShiJianFen, baoChiShiJian } = this.form.values;
    return { baoChiShiJianFen, baoChiShiJian };
  }

  /**
   * The setting to send: `mode` is 1 if inching is on, and 0 otherwise. `seconds` is the hold time, or `NaN` if it
   * isn't valid. Devices store the hold time even if inching is off. The dialog then hides its fields, so the reported
   * hold time replaces one that is invalid or 0.
   */
  get setting() {
    const mode = this.form.values.jiDianQiZiSuoZhuangTai ? 1 : 0;
    const typedSeconds = toSeconds(this.holdTime);
    const seconds = mode === 0 && !typedSeconds ? toSeconds(this.form.reported) : typedSeconds;
    return { mode, seconds };
  }

  /** Closes the dialog and sends the setting. Doesn't accept an invalid hold time, nor 0 if inching is on. */
  save(link: BrokerLink, busy: BusyOverlay, send: (mode: number, seconds: number) => void): void {
    const { mode, seconds } = this.setting;
    const isOff = this.form.values.jiDianQiZiSuoZhuangTai === false;
    if (Number.isNaN(seconds) || (seconds === 0 && !isOff)) return this.rejectHoldTime();
    this.close();
    busy.caoZuoZhongEnable();
    link.sendWhenConnected(() => {
      this.waitUntilStored(busy, { mode, seconds });
      send(mode, seconds);
    });
  }

  /** Shows the overlay until the device reports the setting that was sent. */
  protected waitUntilStored(busy: BusyOverlay, { mode, seconds }: Inching['setting']): void {
    this.sentSeconds = mode === 0 ? 0 : seconds;
    busy.caoZuoZhongEnable();
    busy.keepUntil(() => this.sentSeconds === undefined);
  }

  /**
   * Says that the hold time is invalid. The dialog stays open if it shows the hold time, so that the user can correct
   * it.
   */
  protected rejectHoldTime(): void {
    if (!this.form.values.jiDianQiZiSuoZhuangTai) this.close();
    const hasDecimals = Object.values(this.holdTime).some(text => parseNumber(text) % 1);
    this.screen.toast(t(hasDecimals ? '必须为整数' : 'SC1000205'));
  }

  /**
   * Shows the reported setting. A report can still contain the previous setting, so `onSaved` only runs when the report
   * matches the setting that was sent.
   */
  applyReport(mode: unknown, seconds: unknown): void {
    const totalSeconds = parseNumber(seconds) || 0;
    const isOn = parseNumber(mode) !== 0;
    this.form.applyReport({
      jiDianQiZiSuoZhuangTai: isOn,
      baoChiShiJianFen: String(Math.floor(totalSeconds / 60)),
      baoChiShiJian: String(totalSeconds % 60),
    });
    const storedSeconds = isOn ? totalSeconds : 0;
    if (this.sentSeconds !== storedSeconds) return;
    this.sentSeconds = undefined;
    this.onSaved();
  }

  protected onSaved(): void {
    this.screen.toast(t('SC1000206'));
  }
}
