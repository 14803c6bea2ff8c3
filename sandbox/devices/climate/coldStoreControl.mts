/** Simulates how a cold store runs: standby, cooling delay, cooling, defrost and drip. */
import { createCountdown } from '../parts/countdown.mts';
import type { Device } from '../device.mts';
import { roundToTenth } from '../parts/ranges.mts';
import { chooseIdleTarget, moveReadingTowards } from '../parts/state.mts';

/** Positions in the status array. */
export const positions = {
  power: 0,
  phase: 1,
  phaseSecondsLeft: 2,
  reading: 3,
  coolMode: 5,
  coolStart: 6,
  coolStop: 7,
  manualCoolHours: 8,
  defrostMode: 9,
  defrostStart: 10,
  defrostStop: 11,
  manualDefrostMinutes: 12,
  alarm: 14,
  readingOffset: 16,
  coilOffset: 17,
  defrostEnabled: 18,
  manualCoolMinutesLeft: 19,
  manualDefrostSecondsLeft: 20,
  cycleHours: 21,
  cycleMinutes: 22,
  model: 23,
  coil: 25,
};

const [STANDBY, DELAY, COOLING, DEFROST, DRIP] = [0, 1, 2, 3, 4];
const [MANUAL, AUTOMATIC, CYCLE] = [0, 1, 2];
/** The third cooling mode: cools only while a slot of the schedule is active. */
const TIMED = 2;
const MINUTE = 60_000;

/** Calls `reportStatus` after each change by a command or a timer. */
export function createColdStoreControl(device: Device, reportStatus: () => void) {
  const state = [1, 2, 0, -19.6, 0, 1, -16, -20, 4, 1, -26, 8, 20, 0, 0, 0, 0, 0, 1, 0, 0, 8, 20, 1104, 107, -19];
  /** Cooling delay in seconds, high and low alarm, whether each alarm is on, total cooling time in minutes. */
  const coolingRecord: [number, number, number, number, number, number] = [30, -5, -30, 1, 0, 7935];
  /** Drip time in minutes, maximum coil temperature, whether that limit is on, total defrost time in minutes. */
  const defrostRecord: [number, number, number, number] = [3, 12, 1, 425];
  const valueAt = (position: number) => state[position]!;
  let isSensorLost = false;
  let isSlotActive = false;
  let runTimesCountedUntil = device.environment.now();

  const phaseTimer = createCountdown(device, updateAndReport);
  const manualCoolingTimer = createCountdown(device, updateAndReport);
  /** Runs during a manual or periodic defrost. An automatic defrost depends only on the coil temperature. */
  const defrostTimer = createCountdown(device, updateAndReport);
  const cycleTimer = createCountdown(device, () => {
    defrostTimer.start(valueAt(positions.cycleMinutes) * MINUTE);
    updateAndReport();
  });

  function needsDefrost() {
    if (!valueAt(positions.defrostEnabled) || (defrostRecord[2] && valueAt(positions.coil) >= defrostRecord[1]))
      return false;
    if (valueAt(positions.defrostMode) !== AUTOMATIC) return defrostTimer.isRunning;
    return (
      valueAt(positions.coil) < valueAt(positions.defrostStop) &&
      (valueAt(positions.phase) === DEFROST || valueAt(positions.coil) <= valueAt(positions.defrostStart))
    );
  }

  function needsCooling() {
    if (valueAt(positions.coolMode) === MANUAL) return manualCoolingTimer.isRunning;
    if (valueAt(positions.coolMode) === TIMED && !isSlotActive) return false;
    if (isSensorLost || valueAt(positions.reading) <= valueAt(positions.coolStop)) return false;
    return (
      valueAt(positions.phase) === DELAY ||
      valueAt(positions.phase) === COOLING ||
      valueAt(positions.reading) >= valueAt(positions.coolStart)
    );
  }

  function findNextPhase() {
    const phase = valueAt(positions.phase);
    if (!valueAt(positions.power)) return STANDBY;
    if (phase === DRIP && phaseTimer.isRunning && !defrostTimer.isRunning) return DRIP;
    if (needsDefrost()) return DEFROST;
    if (phase === DEFROST) return DRIP;
    if (!needsCooling()) return STANDBY;
    if (phase === DELAY) return phaseTimer.isRunning ? DELAY : COOLING;
    return phase === COOLING || !coolingRecord[0] ? COOLING : DELAY;
  }

  function updateState() {
    const minutes = Math.floor((device.environment.now() - runTimesCountedUntil) / MINUTE);
    runTimesCountedUntil += minutes * MINUTE;
    if (valueAt(positions.phase) === COOLING) coolingRecord[5] += minutes;
    if (valueAt(positions.phase) === DEFROST) defrostRecord[3] += minutes;

    const phase = findNextPhase();
    if (phase !== valueAt(positions.phase)) {
      phaseTimer.stop();
      if (phase === DELAY) phaseTimer.start(coolingRecord[0] * 1000);
      if (phase === DRIP) phaseTimer.start(defrostRecord[0] * MINUTE);
      state[positions.phase] = phase;
    }
    if (phase !== DEFROST) defrostTimer.stop();
    if (!valueAt(positions.power) || valueAt(positions.coolMode) !== MANUAL) manualCoolingTimer.stop();
    if (!valueAt(positions.power) || valueAt(positions.defrostMode) !== CYCLE) cycleTimer.stop();
    else if (!cycleTimer.isRunning) cycleTimer.start(valueAt(positions.cycleHours) * 60 * MINUTE);

    state[positions.phaseSecondsLeft] = phaseTimer.secondsLeft;
    state[positions.manualCoolMinutesLeft] = Math.ceil(manualCoolingTimer.secondsLeft / 60);
    state[positions.manualDefrostSecondsLeft] =
      valueAt(positions.defrostMode) === MANUAL ? defrostTimer.secondsLeft : 0;
    const [, high, low, highOn, lowOn] = coolingRecord;
    state[positions.alarm] = isSensorLost
      ? 1
      : highOn && valueAt(positions.reading) >= high
        ? 2
        : lowOn && valueAt(positions.reading) <= low
          ? 3
          : 0;
  }

  function updateAndReport() {
    updateState();
    reportStatus();
  }

  function restartManualDefrost() {
    if (valueAt(positions.defrostMode) === MANUAL) defrostTimer.start(valueAt(positions.manualDefrostMinutes) * MINUTE);
    updateAndReport();
  }

  return {
    state,
    coolingRecord,
    defrostRecord,
    updateState,
    updateAndReport,
    /**
     * Runs when the cooling mode or the manual cooling time is set. In the other modes, `updateState` stops the timer
     * again.
     */
    restartManualCooling() {
      manualCoolingTimer.start(valueAt(positions.manualCoolHours) * 60 * MINUTE);
      updateAndReport();
    },
    restartManualDefrost,
    applyDefrostMode() {
      defrostTimer.stop();
      restartManualDefrost();
    },
    restartDefrostCycle() {
      cycleTimer.stop();
      updateAndReport();
    },
    setSlotActive(isActive: boolean) {
      isSlotActive = isActive;
      updateAndReport();
    },
    setSensorPresent(isPresent: boolean) {
      isSensorLost = !isPresent;
      updateAndReport();
    },
    /** Moves the temperatures by one step, and updates the state without a report. */
    simulate() {
      const [reading, isCooling] = [valueAt(positions.reading), valueAt(positions.phase) === COOLING];
      const isHolding =
        valueAt(positions.phase) === STANDBY &&
        valueAt(positions.power) &&
        valueAt(positions.coolMode) === AUTOMATIC &&
        reading > valueAt(positions.coolStop) &&
        reading < valueAt(positions.coolStart);
      if (!isSensorLost)
        state[positions.reading] = moveReadingTowards(
          device,
          reading,
          isCooling ? -35 : isHolding ? chooseIdleTarget(device, reading) : 8,
        );
      // The coil changes its temperature quickly. It is colder than the room while cooling, and heated during a
      // defrost.
      const target = valueAt(positions.phase) === DEFROST ? 40 : valueAt(positions.reading) - (isCooling ? 7 : 0);
      state[positions.coil] = roundToTenth(
        valueAt(positions.coil) + Math.max(-2, Math.min(2, (target - valueAt(positions.coil)) / 4)),
      );
      updateState();
    },
  };
}
