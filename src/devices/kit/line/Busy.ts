/** The cover over a device screen while a command is under way. */
import { type Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';

const limit = 10_000;

export interface BusyOptions {
  /** A reply cancels the time-out that was started last, and so does one that runs out. Otherwise none is ever cancelled. */
  oneTimer?: true;
  /** Tells the user when the device stays silent. */
  toast?: true;
}

/** In every family the time-out of one command also ends the cover of the next. */
export class Busy {
  readonly state = watched({ kaiGuanZheZhao: false });
  private latest?: () => void;

  constructor(
    private readonly screen: Screen,
    private readonly options: BusyOptions = {},
  ) {}

  /** Up until the device answers, the user goes back, or 10 seconds have gone. */
  caoZuoZhongEnable(): void {
    this.state.kaiGuanZheZhao = true;
    this.latest = this.screen.later(limit, () => {
      if (this.state.kaiGuanZheZhao && this.options.toast) this.screen.toast(t('SC1000168'));
      this.answered();
    });
  }

  /** The same with ten seconds of its own: with `oneTimer` no earlier command's time-out cuts them short. */
  anew(): void {
    this.answered();
    this.caoZuoZhongEnable();
  }

  /** Up until the device answers or the user goes back, however long it takes. */
  hold(): void {
    this.state.kaiGuanZheZhao = true;
  }

  answered(): void {
    this.lower();
    if (this.options.oneTimer) this.latest?.();
  }

  lower(): void {
    this.state.kaiGuanZheZhao = false;
  }
}
