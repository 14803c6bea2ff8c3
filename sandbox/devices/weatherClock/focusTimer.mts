/**
 * The focus timer of a simulated weather clock: four cycles of a focus period and a rest period. In messages, it is
 * called "tomato", after the Pomodoro technique.
 */
import type { Device, CommandHandler } from '../device.mts';
import { integerUpTo, numberBetween, onOff, parseNumbers, toArray } from '../parts/ranges.mts';

type FocusPlan = [name: string, focusMinutes: number, restMinutes: number, sound: number, completedCount: number];

/** The position of `completedCount` in a `FocusPlan`. */
const COMPLETED_COUNT = 4;

const [IDLE, PAUSED, RUNNING, FINISHED] = [0, 1, 2, 3];
/** How long the clock shows that a focus period has ended, in ms. */
const FINISHED_DURATION = 3000;

export function createFocusTimer(device: Device) {
  const { environment } = device;
  const plans: FocusPlan[] = [
    ['Reading', 25, 5, 1, 3],
    ['写作业', 40, 10, 1, 12],
    ['Piano practice', 15, 3, 0, 0],
    ['', 25, 5, 1, 0],
  ];
  let currentPlan = 0;
  let cycle = 0;
  let state = IDLE;
  /** Whether the current period is a rest period. */
  let isResting = false;
  /** The length of the current period. */
  let periodMinutes = 0;
  /** The end of the current period, in epoch milliseconds. Only used while the timer is running. */
  let periodEnd = 0;
  /** The remaining time of the current period, in ms. Only used while the timer is paused. */
  let remainingTime = 0;
  let cancelTimer = () => {};

  const getPlan = () => plans[currentPlan]!;
  const reportPlans = () => device.sendReport('PROWT', { method: 'tomatolist', param: plans });
  /** Returns the remaining time of the current period. Before the start, returns the length of the focus period. */
  function getMsLeft() {
    const [, focusMinutes] = getPlan();
    if (state === IDLE) return focusMinutes * 60_000;
    if (state === PAUSED) return remainingTime;
    return state === RUNNING ? Math.max(0, periodEnd - environment.now()) : 0;
  }
  function reportTimer() {
    const [, focusMinutes] = getPlan();
    const minutes = state === IDLE ? focusMinutes : periodMinutes;
    const param = [state, Number(isResting), cycle, 0, currentPlan, minutes, Math.ceil(getMsLeft() / 1000)];
    device.sendReport('PROWT', { method: 'tomato', param });
  }
  /**
   * Changes the state of the timer, reports the new state, and schedules `nextTask`. Without `nextTask`, the timer
   * stays in the new state until the user presses a button.
   */
  function changeState(newState: number, nextTask?: { time: number; run: () => void }) {
    cancelTimer();
    state = newState;
    if (nextTask) cancelTimer = environment.runAt(nextTask.time, nextTask.run);
    reportTimer();
  }

  /** Lets the timer run until the end of the period, and reports the remaining time every minute. */
  function runPeriodTick() {
    const nextMinute = environment.now() + 60_000;
    const isLastReport = nextMinute >= periodEnd - 1000;
    if (isLastReport) changeState(RUNNING, { time: periodEnd, run: endPeriod });
    else changeState(RUNNING, { time: nextMinute, run: runPeriodTick });
  }
  function startPeriod(shouldRest: boolean) {
    const [, focusMinutes, restMinutes] = getPlan();
    isResting = shouldRest;
    periodMinutes = shouldRest ? restMinutes : focusMinutes;
    periodEnd = environment.now() + periodMinutes * 60_000;
    runPeriodTick();
  }
  /** Stops the timer. The next start begins the focus period of `newCycle`. */
  function stopTimer(newCycle: number) {
    isResting = false;
    cycle = newCycle % 4;
    changeState(IDLE);
  }
  /** Starts the rest period. If the plan has no rest period, ends the cycle. */
  function startRest() {
    const [, , restMinutes] = getPlan();
    if (restMinutes) startPeriod(true);
    else stopTimer(cycle + 1);
  }
  /**
   * Ends the present period. After a focus period, counts the period and starts the rest some seconds later. After a
   * rest period, stops the timer.
   */
  function endPeriod() {
    if (isResting) return stopTimer(cycle + 1);
    getPlan()[COMPLETED_COUNT]++;
    changeState(FINISHED, { time: environment.now() + FINISHED_DURATION, run: startRest });
    reportPlans();
  }

  function pauseTimer() {
    // A rest period can't be paused.
    if (state !== RUNNING || isResting) return reportTimer();
    remainingTime = periodEnd - environment.now();
    changeState(PAUSED);
  }
  function startOrResumeTimer() {
    if (state === IDLE) return startPeriod(false);
    if (state === RUNNING) return reportTimer();
    if (state === FINISHED) return startRest();
    periodEnd = environment.now() + remainingTime;
    runPeriodTick();
  }
  function cancelFocusOrSkipRest() {
    const isFocusCompleted = isResting || state === FINISHED;
    const nextCycle = isFocusCompleted ? cycle + 1 : cycle;
    stopTimer(nextCycle);
  }
  function resetPlan() {
    getPlan()[COMPLETED_COUNT] = 0;
    stopTimer(0);
    reportPlans();
  }
  /**
   * The handlers for the buttons in the app. The command "tomatoctl" contains the index of the pressed button in this
   * list.
   */
  const buttonHandlers = [pauseTimer, startOrResumeTimer, cancelFocusOrSkipRest, resetPlan];

  const commandHandlers: Record<string, CommandHandler> = {
    tomatolist: reportPlans,
    tomato: reportTimer,
    tomatoctl({ param }) {
      const [button] = parseNumbers(param, integerUpTo(buttonHandlers.length - 1)) ?? [];
      if (button === undefined) reportTimer();
      else buttonHandlers[button]!();
    },
    tomatofocus({ param }) {
      const [selectedPlan = currentPlan] = parseNumbers(param, integerUpTo(plans.length - 1)) ?? [];
      if (selectedPlan === currentPlan) return reportTimer();
      currentPlan = selectedPlan;
      cycle = 0;
      // If the timer is running, the new plan starts immediately.
      if (state === RUNNING) startPeriod(false);
      else stopTimer(0);
    },
    tomatoset({ param, index }) {
      const [planIndex] = parseNumbers(index, integerUpTo(plans.length - 1)) ?? [];
      // Ignore the number of completed periods that the app sends, because it may be outdated.
      const [name, ...values] = toArray(param).slice(0, COMPLETED_COUNT);
      const numbers = parseNumbers(values, numberBetween(1, 99), integerUpTo(99), onOff);
      const isValid = planIndex !== undefined && numbers && typeof name === 'string';
      if (isValid) plans[planIndex]!.splice(0, COMPLETED_COUNT, name, ...numbers);
      reportPlans();
    },
  };

  return {
    commandHandlers,
    controls: {
      endPeriod() {
        if (state === IDLE) throw new Error('the focus timer is idle');
        if (state === FINISHED) startRest();
        else endPeriod();
      },
    },
  };
}
