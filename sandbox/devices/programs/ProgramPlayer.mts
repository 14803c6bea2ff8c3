/** Plays one stored program at a time, step by step on the desk's clock. */
import type { Clock } from '../../clock.mts';
import type { ProgramKind, Step, StoredProgram } from './kinds.mts';

export interface RunningStep extends Step {
  record: StoredProgram;
  name: string;
  /** With the one under way. */
  runsLeft: number;
}

function* createRunningSteps(
  { positions, createSteps }: ProgramKind,
  record: StoredProgram,
  actions: StoredProgram[],
): Generator<RunningStep, undefined> {
  const slotAt = (position?: number) => (position === undefined ? undefined : record[position]);
  const name = (slotAt(positions?.name) as string | undefined) ?? `#${record[0]}`;
  const pause = Number(slotAt(positions?.pause));
  for (let runsLeft = Math.max(Number(slotAt(positions?.runs) ?? 1), 1); runsLeft > 0; runsLeft--) {
    let hasPlayed = false;
    for (const step of createSteps?.(record as number[], actions) ?? []) {
      hasPlayed = true;
      yield { ...step, record, name, runsLeft };
    }
    if (!hasPlayed) return;
    if (runsLeft > 1 && pause > 0) yield { seconds: pause, isPause: true, record, name, runsLeft: runsLeft - 1 };
  }
}

export class ProgramPlayer {
  step: RunningStep | undefined;
  #steps: Iterator<RunningStep, undefined> | undefined;
  #ends = 0;
  /** What was left of the step when it was paused, in milliseconds. */
  #held: number | undefined;
  #callOff = () => {};

  constructor(
    private readonly clock: Clock,
    /** A step has begun, or with none the program is over. */
    private readonly onStep: (step: RunningStep | undefined) => void,
  ) {}

  get isPaused() {
    return this.#held !== undefined;
  }

  /** Of the step under way. */
  get secondsLeft() {
    return Math.max(Math.ceil((this.#held ?? this.#ends - this.clock.now()) / 1000), 0);
  }

  /** Takes the place of what runs. A program without a single step changes nothing. */
  start(kind: ProgramKind, record: StoredProgram, actions: StoredProgram[]) {
    const steps = createRunningSteps(kind, record, actions);
    const first = steps.next().value;
    if (!first) return;
    this.#steps = steps;
    this.#enter(first);
  }

  setPaused(shouldPause: boolean) {
    if (!this.step || shouldPause === this.isPaused) return;
    if (this.#held !== undefined) return this.#wait(this.#held);
    this.#callOff();
    this.#held = this.#ends - this.clock.now();
  }

  stop() {
    if (this.step) this.#enter(undefined);
  }

  #enter(step: RunningStep | undefined) {
    this.#callOff();
    this.#held = undefined;
    this.step = step;
    // A second at least, or a program of empty steps would spin.
    if (step) this.#wait(Math.max(step.seconds, 1) * 1000);
    this.onStep(step);
  }

  #wait(ms: number) {
    this.#held = undefined;
    this.#ends = this.clock.now() + ms;
    this.#callOff = this.clock.runAt(this.#ends, () => this.#enter(this.#steps?.next().value));
  }
}
