/** Plays one stored program at a time, step by step on the desk's clock. */
import type { Clock } from '../../clock.mts';
import type { Kind, Step, Stored } from './kinds.mts';

export interface Playing extends Step {
  record: Stored;
  name: string;
  /** With the one under way. */
  runsLeft: number;
}

function* play({ at, steps }: Kind, record: Stored, actions: Stored[]): Generator<Playing, undefined> {
  const slot = (place?: number) => (place === undefined ? undefined : record[place]);
  const name = (slot(at?.name) as string | undefined) ?? `#${record[0]}`;
  const pause = Number(slot(at?.pause));
  for (let runsLeft = Math.max(Number(slot(at?.runs) ?? 1), 1); runsLeft > 0; runsLeft--) {
    let played = false;
    for (const step of steps?.(record as number[], actions) ?? []) {
      played = true;
      yield { ...step, record, name, runsLeft };
    }
    if (!played) return;
    if (runsLeft > 1 && pause > 0) yield { seconds: pause, waits: true, record, name, runsLeft: runsLeft - 1 };
  }
}

export class Player {
  step: Playing | undefined;
  #steps: Iterator<Playing, undefined> | undefined;
  #ends = 0;
  /** What was left of the step when it was paused, in milliseconds. */
  #held: number | undefined;
  #callOff = () => {};

  constructor(
    private readonly clock: Clock,
    /** A step has begun, or with none the program is over. */
    private readonly moved: (step: Playing | undefined) => void,
  ) {}

  get paused() {
    return this.#held !== undefined;
  }

  /** Of the step under way. */
  get secondsLeft() {
    return Math.max(Math.ceil((this.#held ?? this.#ends - this.clock.now()) / 1000), 0);
  }

  /** Takes the place of what runs. A program without a single step changes nothing. */
  start(kind: Kind, record: Stored, actions: Stored[]) {
    const steps = play(kind, record, actions);
    const first = steps.next().value;
    if (!first) return;
    this.#steps = steps;
    this.#enter(first);
  }

  pause(paused: boolean) {
    if (!this.step || paused === this.paused) return;
    if (this.#held !== undefined) return this.#wait(this.#held);
    this.#callOff();
    this.#held = this.#ends - this.clock.now();
  }

  stop() {
    if (this.step) this.#enter(undefined);
  }

  #enter(step: Playing | undefined) {
    this.#callOff();
    this.#held = undefined;
    this.step = step;
    // A second at least, or a program of empty steps would spin.
    if (step) this.#wait(Math.max(step.seconds, 1) * 1000);
    this.moved(step);
  }

  #wait(ms: number) {
    this.#held = undefined;
    this.#ends = this.clock.now() + ms;
    this.#callOff = this.clock.at(this.#ends, () => this.#enter(this.#steps?.next().value));
  }
}
