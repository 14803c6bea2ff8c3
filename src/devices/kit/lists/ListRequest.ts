/** Waits for a list that a device stores. If the device doesn't reply in time, the screen offers to try again. */
import { type Screen, observableState } from '../../../navigation/Screen';

/** How long the list may take to arrive, in ms. */
const replyTimeout = 10_000;

export class ListRequest {
  readonly state = observableState({
    /** Whether the device has not replied in time. */
    hasLoadingFailed: false,
  });
  private cancelTimeout?: () => void;

  constructor(
    private readonly screen: Screen,
    /** Queries the list again. */
    private readonly sendQuery: () => void,
  ) {}

  /** Starts the timeout. The caller sends the first query. */
  startWaiting(): void {
    this.stopWaiting();
    this.cancelTimeout = this.screen.startTimeout(replyTimeout, () => (this.state.hasLoadingFailed = true));
  }

  /** Call this when the list has arrived. */
  stopWaiting(): void {
    this.cancelTimeout?.();
    this.state.hasLoadingFailed = false;
  }

  retry(): void {
    this.startWaiting();
    this.sendQuery();
  }
}
