/** The focus timer of a simulated weather clock: four cycles of a focus period and a rest period. */
import type { Device, CommandHandler } from '../device.mts';
import { numberBetween, onOff, parseNumbers, integerUpTo } from '../parts/ranges.mts';

type FocusPlan = [name: string, focusMinutes: number, restMinutes: number, sound: number, completedCount: number];

const [IDLE, PAUSED, RUNNING, FINISHED] = [0, 1, 2, 3];
/** In ms. How long the clock shows that a focus period has ended. */
const FINISHED_DURATION = 3000;

export function createFocusTimer(device: Device) {
  const { environment } = device;
  const plans: FocusPlan[] = [
    ['Reading', 25, 5, 1, 3],
    ['写作业', 40, 10, 1, 12],
    ['Piano practice', 15, 3, 0, 0],
    ['', 25, 5, 1, 0],
  ];
  let [state, isResting, cycle, currentPlan] = [IDLE, false, 0, 0];
  /**
   * The current period: its length, its end time while the timer is running, and the remaining ms while it is paused.
   */
  let [periodMinutes, periodEnd, remainingTime] = [0, 0, 0];
  let cancelTimer = () => {};

  const getPlan = () => plans[currentPlan]!;
  const reportPlans = () => device.sendReport('PROWT', { method: 'tomatolist', param: plans });
  function reportTimer() {
    const minutes = state === IDLE ? getPlan()[1] : periodMinutes;
    const ms = [minutes * 60_000, remainingTime, Math.max(0, periodEnd - environment.now()), 0][state]!;
    const param = [state, Number(isResting), cycle, 0, currentPlan, minutes, Math.ceil(ms / 1000)];
    device.sendReport('PROWT', { method: 'tomato', param });
  }
  function changeState(newState: number, nextTask?: [time: number, callback: () => void]) {
    cancelTimer();
    state = newState;
    if (nextTask) cancelTimer = environment.runAt(...nextTask);
    reportTimer();
  }

  function continuePeriod() {
    const minute = environment.now() + 60_000;
    changeState(RUNNING, minute < periodEnd - 1000 ? [minute, continuePeriod] : [periodEnd, endPeriod]);
  }
  function startPeriod(shouldRest: boolean) {
    isResting = shouldRest;
    periodMinutes = getPlan()[shouldRest ? 2 : 1];
    periodEnd = environment.now() + periodMinutes * 60_000;
    continuePeriod();
  }
  function stopTimer(newCycle: number) {
    [isResting, cycle] = [false, newCycle % 4];
    changeState(IDLE);
  }
  const startRest = () => (getPlan()[2] ? startPeriod(true) : stopTimer(cycle + 1));
  function endPeriod() {
    if (isResting) return stopTimer(cycle + 1);
    getPlan()[4]++;
    changeState(FINISHED, [environment.now() + FINISHED_DURATION, startRest]);
    reportPlans();
  }

  /** The four buttons: pause, start or resume, cancel or skip, reset. */
  const buttonHandlers = [
    () => {
      if (state !== RUNNING || isResting) return reportTimer();
      remainingTime = periodEnd - environment.now();
      changeState(PAUSED);
    },
    () => {
      if (state === PAUSED) periodEnd = environment.now() + remainingTime;
      [() => startPeriod(false), continuePeriod, reportTimer, startRest][state]!();
    },
    () => stopTimer(isResting || state === FINISHED ? cycle + 1 : cycle),
    () => {
      getPlan()[4] = 0;
      stopTimer(0);
      reportPlans();
    },
  ];

  const commandHandlers: Record<string, CommandHandler> = {
    tomatolist: reportPlans,
    tomato: reportTimer,
    tomatoctl: ({ param }) => (buttonHandlers[parseNumbers(param, integerUpTo(3))?.[0] ?? -1] ?? reportTimer)(),
    tomatofocus({ param }) {
      const [selectedPlan = currentPlan] = parseNumbers(param, integerUpTo(plans.length - 1)) ?? [];
      if (selectedPlan === currentPlan) return reportTimer();
      [currentPlan, cycle] = [selectedPlan, 0];
      // While the timer is running, the new plan starts at once.
      if (state === RUNNING) startPeriod(false);
      else stopTimer(0);
    },
    tomatoset({ param, index }) {
      const changedPlan = plans[parseNumbers(index, integerUpTo(plans.length - 1))?.[0] ?? -1];
      // Ignore the number of completed periods that the app sends, because it may be outdated.
      const [name, ...values] = [param].flat().slice(0, 4);
      const numbers = parseNumbers(values, numberBetween(1, 99), integerUpTo(99), onOff);
      if (numbers && typeof name === 'string') changedPlan?.splice(0, 4, name, ...numbers);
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
