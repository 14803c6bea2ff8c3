/** What a page asks at its opening. A device that was away by then is asked again as soon as it says that it is online. */
import type { Report } from '../../../shell/links/report';

/** An answer that is not there by then was lost, or the device was away. */
const answerTakes = 1000;

export class FirstQuestion {
  private askedAt = -Infinity;

  constructor(
    private readonly put: () => void,
    /** The page still lacks the answer. */
    private readonly waits: () => boolean,
  ) {}

  ask(): void {
    this.askedAt = performance.now();
    this.put();
  }

  /** Takes a report of "returnisonline". */
  presence({ isOnLine }: Report): void {
    if (isOnLine === true && this.waits() && performance.now() - this.askedAt > answerTakes) this.ask();
  }
}
