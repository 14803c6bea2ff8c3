/** The overlay that blocks a device's screen while a command runs. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { startStopwatch } from '../../../platform/timers';
import { emit } from '../../../shell/events';
import type { BrokerLink } from './BrokerLink';
import { showTimeout } from './setOptimistically';

/** How long the overlay waits for the device's reply, in ms. */
const replyTimeout = 10_000;
/**
 * How long the overlay stays invisible after a tap on a switch, in ms. The user may want to switch back at once, and
 * usually the reply arrives before the overlay appears.
 */
const switchOverlayDelay = 1500;

export class BusyOverlay {
  readonly state = observableState({
    /** "Switch overlay": whether the overlay blocks the screen. */
    kaiGuanZheZhao: false,
    /**
     * Only set if the overlay belongs to a tap on a switch. The overlay is invisible while this is "running", which
     * lasts for `switchOverlayDelay`.
     */
    delayAfterSwitch: undefined as 'running' | 'over' | undefined,
  });
  private cancelTimeout?: () => void;
  private cancelDelay?: () => void;
  /**
   * Returns whether the device has confirmed the present command. Without this function, any report hides the overlay.
   */
  private isConfirmed?: () => boolean;
  /** Whether the present command waits for the broker. The overlay appears when the command is sent. */
  private isCommandWaiting = false;
  /** Whether the screen is repeating its queries after a timeout. */
  private isRequerying = false;
  /**
   * Whether the present command is a firmware upgrade, which takes longer than the timeout. Queries would disturb it.
   */
  private isUpgrade = false;
  /** Returns the time since the overlay was shown, in ms. */
  private timeSinceShown = () => 0;

  constructor(private readonly screen: Screen) {
    screen.onFirstShown(() => {
      // A command of this screen was lost, so there won't be a reply.
      screen.listen('orderLost', key => {
        if (key === screen.navigation.key) this.close();
      });
      // The user has tapped a switch on this screen.
      screen.listen('turned', key => {
        if (key === screen.navigation.key) this.delayShowing();
      });
    });
  }

  /**
   * "Enable 'operation in progress'": shows the overlay until the device replies or the user closes it, but not longer
   * than ten seconds. After this time, a toast says that there was no reply. An "upgrade" has no toast, because it
   * continues in the background.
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
   * Shows the overlay at once, and sends the command. Use this for commands that must not be sent twice. If the command
   * has to wait for the broker, the overlay's timeout starts again when the command is sent.
   */
  showThenSend(link: Pick<BrokerLink, 'sendWhenConnected'>, send: () => void): void {
    this.caoZuoZhongEnable();
    link.sendWhenConnected(send, { afterWaiting: () => this.showThenSend(link, send) });
  }

  /**
   * Shows the overlay when the command is sent. If the command has to wait for the broker, the user can still change
   * the value until then.
   */
  sendWithOverlay(link: Pick<BrokerLink, 'sendWhenConnected'>, send: () => void): void {
    this.isCommandWaiting = true;
    link.sendWhenConnected(() => {
      this.isCommandWaiting = false;
      this.caoZuoZhongEnable();
      send();
    });
  }

  /** Makes the overlay invisible for a moment after a tap on a switch. */
  delayShowing(): void {
    this.state.delayAfterSwitch = 'running';
    this.cancelDelay?.();
    this.cancelDelay = this.screen.runAfter(switchOverlayDelay, () => (this.state.delayAfterSwitch = 'over'));
  }

  /** Shows the overlay until the device replies or the user closes it, however long that takes. */
  showWithoutTimeout(): void {
    // Show no overlay for queries that are repeated after a timeout. It would end with another timeout, and so on, and
    // a device that doesn't reply would block the screen forever.
    if (this.isRequerying) return;
    Object.assign(this.state, { kaiGuanZheZhao: true, delayAfterSwitch: undefined });
    this.isUpgrade = false;
    this.timeSinceShown = startStopwatch();
  }

  /**
   * Whether the user still waits for the present operation. Check this before the next step of an operation with
   * several steps. When the app returns from the background, the overlay may still be visible, but the user no longer
   * expects an earlier command to have an effect.
   */
  get isUserWaiting(): boolean {
    return this.state.kaiGuanZheZhao && this.timeSinceShown() <= replyTimeout;
  }

  /**
   * Keeps the present overlay until `isConfirmed` returns `true` after a report. Otherwise, an unrelated report would
   * hide the overlay, and the user would believe that the setting is stored. Call this after the function that shows
   * the overlay, even if the command still waits for the broker.
   */
  keepUntil(isConfirmed: () => boolean): void {
    if (this.state.kaiGuanZheZhao || this.isCommandWaiting) this.isConfirmed = isConfirmed;
  }

  /** Cancels `keepUntil`. Any report then hides the overlay. */
  acceptAnyReport(): void {
    this.isConfirmed = undefined;
  }

  /** Hides the overlay, unless `keepUntil` still keeps it. Call this for each report, after its values were applied. */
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
   * makes the screen's link repeat all queries.
   */
  stopWaiting(): void {
    this.close();
    if (this.isUpgrade) return;
    this.isRequerying = true;
    emit('unanswered', this.screen.navigation.key);
    this.isRequerying = false;
  }
}
