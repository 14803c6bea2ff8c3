/**
 * A setting that only one of the device's reports tells, while any other lowers the cover: the cover never ends without an
 * answer, and yet the device may have missed the command. So the setting is asked for when nothing has told it in time.
 */
import type { Screen } from '../../../navigation/Screen';

const answerTakes = 10_000;

export class Unconfirmed {
  private stop?: () => void;

  constructor(
    private readonly screen: Screen,
    private readonly ask: () => void,
  ) {}

  changed(): void {
    this.told();
    this.stop = this.screen.limit(answerTakes, this.ask);
  }

  told(): void {
    this.stop?.();
  }
}
