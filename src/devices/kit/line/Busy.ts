/** The cover over a device screen while a command is under way. */
import { type Screen, watched } from '../../../navigation/Screen';
import { stopwatch } from '../../../platform/waiting';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import type { DeviceLink } from './DeviceLink';

const patience = 10_000;
/** In ms: so long the opposite of what was just switched may be tapped. Slow lines have brought the answer by then. */
const lateCover = 1500;

export interface BusyOptions {
  /**
   * A reply cancels the time-out that was started last, and so does one that runs out. Otherwise none is ever cancelled.
   * "anew": the next command cancels it too, and so has ten seconds of its own.
   */
  oneTimer?: true | 'anew';
  /** Tells the user when the device stays silent. */
  toast?: true;
}

/** In most families the time-out of one command also ends the cover of the next. */
export class Busy {
  readonly state = watched({
    kaiGuanZheZhao: false,
    /** It waits for a switch. Right "now" its user may want the opposite, and no cover keeps the hand away. */
    turned: undefined as 'now' | 'before' | undefined,
  });
  private latest?: () => void;
  private stopLetting?: () => void;
  private isInDoubt = false;
  /** The order under the cover takes longer than that: nobody asks in the middle of it. */
  private isLong = false;
  /** In ms since the order. */
  private age = () => 0;

  constructor(
    private readonly screen: Screen,
    private readonly options: BusyOptions = {},
  ) {
    screen.whenShown(() => {
      screen.listen('orderLost', key => key === screen.place.key && this.answered());
      screen.listen('turned', key => key === screen.place.key && this.letThrough());
    });
  }

  /** Up until the device answers, the user goes back, or 10 seconds have gone. "upgrade": it goes on after those. */
  caoZuoZhongEnable(order?: 'upgrade'): void {
    this.hold();
    this.isLong = order === 'upgrade';
    if (this.options.oneTimer === 'anew') this.latest?.();
    this.latest = this.screen.limit(patience, () => {
      if (!this.state.kaiGuanZheZhao) return this.answered();
      if (this.options.toast && !this.isLong) this.screen.toast(t('SC1000168'));
      this.giveUp();
    });
  }

  /**
   * Gives an order under the cover, from the tap on, and anew when it has had to wait for the broker. Right for what must not be
   * ordered twice.
   */
  command(link: Pick<DeviceLink, 'command'>, act: () => void): void {
    this.caoZuoZhongEnable();
    link.command(act, () => this.command(link, act));
  }

  /** Covers the page only once the order goes out. Right for what may be changed again while the broker is away. */
  commandThenCover(link: Pick<DeviceLink, 'command'>, act: () => void): void {
    link.command(() => {
      this.caoZuoZhongEnable();
      act();
    });
  }

  /** After an order whose user may want the opposite at once. */
  letThrough(): void {
    this.state.turned = 'now';
    this.stopLetting?.();
    this.stopLetting = this.screen.later(lateCover, () => (this.state.turned = 'before'));
  }

  /** Up until the device answers or the user goes back, however long it takes. */
  hold(): void {
    // What is asked after a silence is asked behind the user's back: a silent device would be waited for without end.
    if (this.isInDoubt) return;
    Object.assign(this.state, { kaiGuanZheZhao: true, turned: undefined });
    this.isLong = false;
    this.age = stopwatch();
  }

  /**
   * Whether an order may still go on with its next step once a question is answered. After a return the cover waits for the
   * line, but nobody expects any more that what they ordered before does something.
   */
  get isAwaited(): boolean {
    return this.state.kaiGuanZheZhao && this.age() <= patience;
  }

  answered(): void {
    this.state.kaiGuanZheZhao = false;
    if (this.options.oneTimer) this.latest?.();
  }

  /**
   * The cover goes without an answer. Either the device has missed the command or the app has missed the answer, so the
   * screen's line asks the device how things stand.
   */
  giveUp(): void {
    this.answered();
    if (this.isLong) return;
    this.isInDoubt = true;
    emit('unanswered', this.screen.place.key);
    this.isInDoubt = false;
  }
}
