/** The wait for a list that the device itself keeps: who has not answered in time is away, or the answer was lost. */
import { type Screen, watched } from '../../../navigation/Screen';

const answerTakes = 10_000;

export class ListWait {
  readonly state = watched({ isLost: false });
  private stop?: () => void;

  constructor(
    private readonly screen: Screen,
    /** Asks the device once more. */
    private readonly ask: () => void,
  ) {}

  begin(): void {
    this.came();
    this.stop = this.screen.limit(answerTakes, () => (this.state.isLost = true));
  }

  /** The list is there. */
  came(): void {
    this.stop?.();
    this.state.isLost = false;
  }

  retry(): void {
    this.begin();
    this.ask();
  }
}
