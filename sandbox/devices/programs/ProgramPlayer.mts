/** Runs the steps of a stored program, one after the other. Only one program can run at a time. */
import type { Clock } from '../../clock.mts';
import type { ProgramKind, Step, StoredProgram } from './kinds.mts';

/** A step, with the program that contains it. */
export interface RunningStep extends Step {
  record: StoredProgram;
  name: string;
  /** The number of unfinished runs, including the present run. */
  runsLeft: number;
}

/** Yields the steps of all runs, and the pauses between the runs. */
function* createRunningSteps(
  { positions, createSteps }: ProgramKind,
  record: StoredProgram,
  actions: StoredProgram[],
): Generator<RunningStep, undefined> {
  const getField = (position?: number) => (position === undefined ? undefined : record[position]);
  const name = (getField(positions?.name) as string | undefined) ?? `#${record[0]}`;
  const pause = Number(getField(positions?.pause));
  const runCount = Math.max(Number(getField(positions?.runs) ?? 1), 1);
  for (let runsLeft = runCount; runsLeft > 0; runsLeft--) {
    let hasSteps = false;
    for (const step of createSteps?.(record as number[], actions) ?? []) {
      hasSteps = true;
      yield { ...step, record, name, runsLeft };
    }
    if (!hasSteps) return;
    const hasFurtherRun = runsLeft > 1;
    if (hasFurtherRun && pause > 0) yield { seconds: pause, isPause: true, record, name, runsLeft: runsLeft - 1 };
  }
}

export class ProgramPlayer {
  step: RunningStep | undefined;
  #steps: Iterator<RunningStep, undefined> | undefined;
  #stepEndTime = 0;
  /** The remaining time of a paused step, in ms. `undefined` while the program isn't paused. */
  #remainingMs: number | undefined;
  #cancelNextStep = () => {};

  constructor(
    private readonly clock: Clock,
    /** Runs when a step begins. Gets `undefined` when the program ends. */
    private readonly onStep: (step: RunningStep | undefined) => void,
  ) {}

  get isPaused() {
    return this.#remainingMs !== undefined;
  }

  /** The time until the present step ends, rounded up to full seconds. */
  get secondsLeft() {
    return Math.max(Math.ceil((this.#remainingMs ?? this.#stepEndTime - this.clock.now()) / 1000), 0);
  }

  /** Replaces the running program. Does nothing if the new program has no steps. */
  start(kind: ProgramKind, record: StoredProgram, actions: StoredProgram[]) {
    const steps = createRunningSteps(kind, record, actions);
    const first = steps.next().value;
    if (!first) return;
    this.#steps = steps;
    this.#changeStep(first);
  }

  pause() {
    if (!this.step || this.isPaused) return;
    this.#cancelNextStep();
    this.#remainingMs = this.#stepEndTime - this.clock.now();
  }

  resume() {
    if (this.#remainingMs !== undefined) this.#scheduleNextStep(this.#remainingMs);
  }

  stop() {
    if (this.step) this.#changeStep(undefined);
  }

  /** Starts the next step. Without a step, ends the program. */
  #changeStep(step: RunningStep | undefined) {
    this.#cancelNextStep();
    this.#remainingMs = undefined;
    this.step = step;
    // Each step takes at least a second, because steps without a duration would all run at the same moment.
    if (step) this.#scheduleNextStep(Math.max(step.seconds, 1) * 1000);
    this.onStep(step);
  }

  #scheduleNextStep(ms: number) {
    this.#remainingMs = undefined;
    this.#stepEndTime = this.clock.now() + ms;
    this.#cancelNextStep = this.clock.runAt(this.#stepEndTime, () => this.#changeStep(this.#steps?.next().value));
  }
}
