/** The overlay that blocks a device's screen while a command runs. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { startStopwatch } from '../../../platform/timers';
import { emit } from '../../../shell/events';
import type { BrokerLink } from './BrokerLink';
import { showTimeout } from './setOptimistically';

/** How long the overlay waits for the device's reply, in ms. */
const replyTimeout = 10_000;
/**
 * How long the overlay stays hidden after a tap on a switch, in ms. The user may want to switch back at once, and
 * usually the reply arrives before the overlay appears.
 */
const switchOverlayDelay = 1500;

export class BusyOverlay {
  readonly state = observableState({
    /** "Switch overlay": whether the overlay blocks the screen. */
    kaiGuanZheZhao: false,
    /**
     * Set if the overlay belongs to a tap on a switch. The overlay is invisible during "now", which lasts for
     * `switchOverlayDelay`.
     */
    delayAfterSwitch: undefined as 'running' | 'over' | undefined,
  });
  private cancelTimeout?: () => void;
  private cancelDelay?: () => void;
  /** Whether the device's reports confirm the present command. Without it, any report does. */
  private isConfirmed?: () => boolean;
  /** The present command waits for the broker. The overlay appears when the command is sent. */
  private isCommandWaiting = false;
  private isRequerying = false;
  /** The present command is a firmware upgrade, which takes longer than the timeout. Queries would disturb it. */
  private isUpgrade = false;
  /** Returns the time since the overlay was shown, in ms. */
  private timeSinceShown = () => 0;

  constructor(private readonly screen: Screen) {
    screen.onFirstShown(() => {
      screen.listen('orderLost', key => {
        if (key === screen.navigation.key) this.close();
      });
      screen.listen('turned', key => {
        if (key === screen.navigation.key) this.delayShowing();
      });
    });
  }

  /**
   * "Enable 'operation in progress'": shows the overlay until the device replies, the user closes it, or ten seconds
   * have passed. Then a toast says that there was no reply, except for an "upgrade", which continues after that time.
   */
  caoZuoZhongEnable(operation?: 'upgrade'): void {
    this.showWithoutTimeout();
    this.isUpgrade = operation === 'upgrade';
    this.cancelTimeout?.();
    this.cancelTimeout = this.screen.startTimeout(replyTimeout, () => {
      if (!this.state.kaiGuanZheZhao) return;
      if (!this.isUpgrade) showTimeout(this.screen);
      this.stopWaiting();
    });
  }

  /**
   * Shows the overlay at once and sends the command. If the command has to wait for the broker, the overlay's ten
   * seconds start again when it is sent. Use this for commands that must not be sent twice.
   */
  showThenSend(link: Pick<BrokerLink, 'sendWhenConnected'>, send: () => void): void {
    this.caoZuoZhongEnable();
    link.sendWhenConnected(send, { afterWaiting: () => this.showThenSend(link, send) });
  }

  /**
   * Sends the command, and shows the overlay from then on. Use this for values that the user may change again while the
   * broker is disconnected.
   */
  sendWithOverlay(link: Pick<BrokerLink, 'sendWhenConnected'>, send: () => void): void {
    this.isCommandWaiting = true;
    link.sendWhenConnected(() => {
      this.isCommandWaiting = false;
      this.caoZuoZhongEnable();
      send();
    });
  }

  /** Hides the overlay for a moment after a tap on a switch. */
  delayShowing(): void {
    this.state.delayAfterSwitch = 'running';
    this.cancelDelay?.();
    this.cancelDelay = this.screen.runAfter(switchOverlayDelay, () => (this.state.delayAfterSwitch = 'over'));
  }

  /** Shows the overlay until the device replies or the user closes it, however long that takes. */
  showWithoutTimeout(): void {
    // Queries that are repeated after a timeout run in the background. With an overlay, a silent device would block the
    // screen forever.
    if (this.isRequerying) return;
    Object.assign(this.state, { kaiGuanZheZhao: true, delayAfterSwitch: undefined });
    this.isUpgrade = false;
    this.timeSinceShown = startStopwatch();
  }

  /**
   * Whether an operation of several steps may continue after a reply. After a return to the foreground, the overlay may
   * still be visible, but the user no longer expects that an earlier command has an effect.
   */
  get isUserWaiting(): boolean {
    return this.state.kaiGuanZheZhao && this.timeSinceShown() <= replyTimeout;
  }

  /**
   * Makes the present overlay ignore reports until `isConfirmed` returns true. Otherwise, if the device misses the command, an
   * unrelated report hides the overlay, and the user believes that the setting is stored. Call it after the function that
   * shows the overlay, even if the command still waits for the broker.
   */
  keepUntil(isConfirmed: () => boolean): void {
    if (this.state.kaiGuanZheZhao || this.isCommandWaiting) this.isConfirmed = isConfirmed;
  }

  /** Cancels `keepUntil`, so that the next report hides the overlay, whatever its values are. */
  acceptAnyReport(): void {
    this.isConfirmed = undefined;
  }

  /** Call this for each report, after its values were applied. */
  hide(): void {
    const isUnconfirmed = this.isConfirmed?.() === false;
    if (!isUnconfirmed) this.close();
  }

  private close(): void {
    this.state.kaiGuanZheZhao = false;
    this.isConfirmed = undefined;
    this.isCommandWaiting = false;
    this.cancelTimeout?.();
  }

  /**
   * Hides the overlay although there was no reply. The command or the reply may be lost, so the event "unanswered"
   * makes the screen's link query the device's status.
   */
  stopWaiting(): void {
    this.close();
    if (this.isUpgrade) return;
    this.isRequerying = true;
    emit('unanswered', this.screen.navigation.key);
    this.isRequerying = false;
  }
}
