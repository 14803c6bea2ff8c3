/** The wait for a list that the device itself keeps: who has not answered in time is away, or the answer was lost. */
import { type Screen, observableState } from '../../../navigation/Screen';

const answerTimeout = 10_000;

export class ListRequest {
  readonly state = observableState({ isLost: false });
  private cancelTimeout?: () => void;

  constructor(
    private readonly screen: Screen,
    /** Asks the device once more. */
    private readonly sendQuery: () => void,
  ) {}

  start(): void {
    this.finish();
    this.cancelTimeout = this.screen.timeout(answerTimeout, () => (this.state.isLost = true));
  }

  /** The list is there. */
  finish(): void {
    this.cancelTimeout?.();
    this.state.isLost = false;
  }

  retry(): void {
    this.start();
    this.sendQuery();
  }
}
