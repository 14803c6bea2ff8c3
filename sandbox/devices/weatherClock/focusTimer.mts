/** The clock's focus timer: four cycles of focus and rest, which it runs by itself. */
import type { Device, CommandHandler } from '../device.mts';
import { between, onOff, parseNumbers, upTo } from '../parts/ranges.mts';

type FocusPlan = [name: string, focus: number, rest: number, sound: number, completed: number];

const [IDLE, PAUSED, RUNNING, FINISHED] = [0, 1, 2, 3];
/** How long it shows that a focus period is done. */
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
  /** Of the period that has begun: its minutes, when it ends while it runs, and what is left of it during a pause. */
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
  function changeState(newState: number, nextTask?: [time: number, act: () => void]) {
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

  /** Pause, start or resume, give up or skip, clear. */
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

  const methods: Record<string, CommandHandler> = {
    tomatolist: reportPlans,
    tomato: reportTimer,
    tomatoctl: ({ param }) => (buttonHandlers[parseNumbers(param, upTo(3))?.[0] ?? -1] ?? reportTimer)(),
    tomatofocus({ param }) {
      const [selectedPlan = currentPlan] = parseNumbers(param, upTo(plans.length - 1)) ?? [];
      if (selectedPlan === currentPlan) return reportTimer();
      [currentPlan, cycle] = [selectedPlan, 0];
      // Who switches in the middle of the work goes on working.
      if (state === RUNNING) startPeriod(false);
      else stopTimer(0);
    },
    tomatoset({ param, index }) {
      const changedPlan = plans[parseNumbers(index, upTo(plans.length - 1))?.[0] ?? -1];
      // The count is the clock's own: the app's copy of it may be old.
      const [name, ...values] = [param].flat().slice(0, 4);
      const numbers = parseNumbers(values, between(1, 99), upTo(99), onOff);
      if (numbers && typeof name === 'string') changedPlan?.splice(0, 4, name, ...numbers);
      reportPlans();
    },
  };

  return {
    methods,
    controls: {
      endPeriod() {
        if (state === IDLE) throw new Error('the focus timer is idle');
        if (state === FINISHED) startRest();
        else endPeriod();
      },
    },
  };
}
