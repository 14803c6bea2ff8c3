/** The cover over a device screen while a command is under way. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { stopwatch } from '../../../platform/timers';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import type { DeviceLink } from './DeviceLink';

const answerTimeout = 10_000;
/** In ms: so long the opposite of what was just switched may be tapped. Slow lines have brought the answer by then. */
const switchOverlayDelay = 1500;

export interface BusyOverlayOptions {
  /**
   * A reply cancels the time-out that was started last, and so does one that runs out. Otherwise none is ever cancelled.
   * "anew": the next command cancels it too, and so has ten seconds of its own.
   */
  singleTimeout?: true | 'anew';
  /** Tells the user when the device stays silent. */
  toast?: true;
}

/** In most families the time-out of one command also ends the cover of the next. */
export class BusyOverlay {
  readonly state = observableState({
    kaiGuanZheZhao: false,
    /** It waits for a switch. Right "now" its user may want the opposite, and no cover keeps the hand away. */
    lastSwitched: undefined as 'now' | 'before' | undefined,
  });
  private cancelTimeout?: () => void;
  private cancelDelay?: () => void;
  private isRequerying = false;
  /** The order under the cover takes longer than that: nobody asks in the middle of it. */
  private isUpgrade = false;
  /** In ms since the order. */
  private elapsed = () => 0;

  constructor(
    private readonly screen: Screen,
    private readonly options: BusyOverlayOptions = {},
  ) {
    screen.onFirstShown(() => {
      screen.listen('orderLost', key => key === screen.navigation.key && this.hide());
      screen.listen('turned', key => key === screen.navigation.key && this.delayShowing());
    });
  }

  /** Up until the device answers, the user goes back, or 10 seconds have gone. "upgrade": it goes on after those. */
  caoZuoZhongEnable(operation?: 'upgrade'): void {
    this.showWithoutTimeout();
    this.isUpgrade = operation === 'upgrade';
    if (this.options.singleTimeout === 'anew') this.cancelTimeout?.();
    this.cancelTimeout = this.screen.timeout(answerTimeout, () => {
      if (!this.state.kaiGuanZheZhao) return this.hide();
      if (this.options.toast && !this.isUpgrade) this.screen.toast(t('SC1000168'));
      this.giveUp();
    });
  }

  /**
   * Gives an order under the cover, from the tap on, and anew when it has had to wait for the broker. Right for what must not be
   * ordered twice.
   */
  command(link: Pick<DeviceLink, 'command'>, action: () => void): void {
    this.caoZuoZhongEnable();
    link.command(action, () => this.command(link, action));
  }

  /** Covers the page only once the order goes out. Right for what may be changed again while the broker is away. */
  commandThenShow(link: Pick<DeviceLink, 'command'>, action: () => void): void {
    link.command(() => {
      this.caoZuoZhongEnable();
      action();
    });
  }

  /** After an order whose user may want the opposite at once. */
  delayShowing(): void {
    this.state.lastSwitched = 'now';
    this.cancelDelay?.();
    this.cancelDelay = this.screen.runAfter(switchOverlayDelay, () => (this.state.lastSwitched = 'before'));
  }

  /** Up until the device answers or the user goes back, however long it takes. */
  showWithoutTimeout(): void {
    // What is asked after a silence is asked behind the user's back: a silent device would be waited for without end.
    if (this.isRequerying) return;
    Object.assign(this.state, { kaiGuanZheZhao: true, lastSwitched: undefined });
    this.isUpgrade = false;
    this.elapsed = stopwatch();
  }

  /**
   * Whether an order may still go on with its next step once a question is answered. After a return the cover waits for the
   * line, but nobody expects any more that what they ordered before does something.
   */
  get isUserWaiting(): boolean {
    return this.state.kaiGuanZheZhao && this.elapsed() <= answerTimeout;
  }

  hide(): void {
    this.state.kaiGuanZheZhao = false;
    if (this.options.singleTimeout) this.cancelTimeout?.();
  }

  /**
   * The cover goes without an answer. Either the device has missed the command or the app has missed the answer, so the
   * screen's line asks the device how things stand.
   */
  giveUp(): void {
    this.hide();
    if (this.isUpgrade) return;
    this.isRequerying = true;
    emit('unanswered', this.screen.navigation.key);
    this.isRequerying = false;
  }
}
