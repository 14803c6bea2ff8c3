/**
 * A setting that the device may have missed without a cover telling: none was raised, or another report has lowered it. So
 * the setting is asked for when nothing has told it in time, and again until something has.
 */
import type { Screen } from '../../../navigation/Screen';

const answerTakes = 10_000;

export class Unconfirmed {
  /** The device has been asked: whatever it tells now is how things stand. */
  isInDoubt = false;
  private stop?: () => void;

  constructor(
    private readonly screen: Screen,
    private readonly ask: () => void,
  ) {}

  changed(): void {
    this.told();
    this.wait();
  }

  told(): void {
    this.stop?.();
    this.isInDoubt = false;
  }

  private wait(): void {
    this.stop = this.screen.limit(answerTakes, () => {
      this.isInDoubt = true;
      this.wait();
      this.ask();
    });
  }
}
