/** How a cold store runs: from standby through the cooling delay to cooling, and through defrost and drip back again. */
import { deadline } from '../parts/deadline.mts';
import type { Device } from '../device.mts';
import { roundToTenth } from '../parts/ranges.mts';
import { idleTarget, stepTowards } from '../parts/state.mts';

/** The places of the status array. */
export const positions = {
  power: 0,
  phase: 1,
  phaseSeconds: 2,
  reading: 3,
  coolMode: 5,
  coolStart: 6,
  coolStop: 7,
  coolHours: 8,
  defrostMode: 9,
  defrostStart: 10,
  defrostStop: 11,
  defrostMinutes: 12,
  alarm: 14,
  offset: 16,
  coilOffset: 17,
  defrostOn: 18,
  coolLeft: 19,
  defrostLeft: 20,
  cycleHours: 21,
  cycleMinutes: 22,
  model: 23,
  coil: 25,
};

const [STANDBY, DELAY, COOLING, DEFROST, DRIP] = [0, 1, 2, 3, 4];
const [MANUAL, AUTOMATIC, CYCLE] = [0, 1, 2];
/** The third cooling mode: it cools only while a slot of its schedule holds. */
const TIMED = 2;
const MINUTE = 60_000;

/** `report` is called for each change that the run makes by itself, and by `changed`. */
export function simulateColdRun(device: Device, reportStatus: () => void) {
  const state = [1, 2, 0, -19.6, 0, 1, -16, -20, 4, 1, -26, 8, 20, 0, 0, 0, 0, 0, 1, 0, 0, 8, 20, 1104, 107, -19];
  /** Delay in seconds, high and low alarm, their two switches, minutes of cooling so far. */
  const cooling: [number, number, number, number, number, number] = [30, -5, -30, 1, 0, 7935];
  /** Minutes of drip, stop temperature, its switch, minutes of defrost so far. */
  const defrost: [number, number, number, number] = [3, 12, 1, 425];
  const valueAt = (position: number) => state[position]!;
  let isSensorLost = false;
  let isSlotActive = false;
  let countedUntil = device.environment.now();

  const phaseTimer = deadline(device, updateAndReport);
  const manualCoolingTimer = deadline(device, updateAndReport);
  /** A defrost by hand or of the cycle; the automatic one goes by the coil alone. */
  const defrostTimer = deadline(device, updateAndReport);
  const cycleTimer = deadline(device, () => {
    defrostTimer.set(valueAt(positions.cycleMinutes) * MINUTE);
    updateAndReport();
  });

  function needsDefrost() {
    if (!valueAt(positions.defrostOn) || (defrost[2] && valueAt(positions.coil) >= defrost[1])) return false;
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
    return phase === COOLING || !cooling[0] ? COOLING : DELAY;
  }

  function updateState() {
    const minutes = Math.floor((device.environment.now() - countedUntil) / MINUTE);
    countedUntil += minutes * MINUTE;
    if (valueAt(positions.phase) === COOLING) cooling[5] += minutes;
    if (valueAt(positions.phase) === DEFROST) defrost[3] += minutes;

    const phase = findNextPhase();
    if (phase !== valueAt(positions.phase)) {
      phaseTimer.clear();
      if (phase === DELAY) phaseTimer.set(cooling[0] * 1000);
      if (phase === DRIP) phaseTimer.set(defrost[0] * MINUTE);
      state[positions.phase] = phase;
    }
    if (phase !== DEFROST) defrostTimer.clear();
    if (!valueAt(positions.power) || valueAt(positions.coolMode) !== MANUAL) manualCoolingTimer.clear();
    if (!valueAt(positions.power) || valueAt(positions.defrostMode) !== CYCLE) cycleTimer.clear();
    else if (!cycleTimer.isRunning) cycleTimer.set(valueAt(positions.cycleHours) * 60 * MINUTE);

    state[positions.phaseSeconds] = phaseTimer.secondsLeft;
    state[positions.coolLeft] = Math.ceil(manualCoolingTimer.secondsLeft / 60);
    state[positions.defrostLeft] = valueAt(positions.defrostMode) === MANUAL ? defrostTimer.secondsLeft : 0;
    const [, high, low, highOn, lowOn] = cooling;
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

  function startDefrost() {
    if (valueAt(positions.defrostMode) === MANUAL) defrostTimer.set(valueAt(positions.defrostMinutes) * MINUTE);
    updateAndReport();
  }

  return {
    state,
    cooling,
    defrost,
    updateState,
    updateAndReport,
    /** Choosing the manual mode, or its time while in it, starts a run of that time. */
    startCooling() {
      manualCoolingTimer.set(valueAt(positions.coolHours) * 60 * MINUTE);
      updateAndReport();
    },
    startDefrost,
    chooseDefrost() {
      defrostTimer.clear();
      startDefrost();
    },
    restartCycle() {
      cycleTimer.clear();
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
    /** A moment passes, and nobody is told. */
    simulate() {
      const [reading, isCooling] = [valueAt(positions.reading), valueAt(positions.phase) === COOLING];
      const isHolding =
        valueAt(positions.phase) === STANDBY &&
        valueAt(positions.power) &&
        valueAt(positions.coolMode) === AUTOMATIC &&
        reading > valueAt(positions.coolStop) &&
        reading < valueAt(positions.coolStart);
      if (!isSensorLost)
        state[positions.reading] = stepTowards(
          device,
          reading,
          isCooling ? -35 : isHolding ? idleTarget(device, reading) : 8,
        );
      // The coil is small and follows fast: far below the room while it cools, up under the defrost heater.
      const target = valueAt(positions.phase) === DEFROST ? 40 : valueAt(positions.reading) - (isCooling ? 7 : 0);
      state[positions.coil] = roundToTenth(
        valueAt(positions.coil) + Math.max(-2, Math.min(2, (target - valueAt(positions.coil)) / 4)),
      );
      updateState();
    },
  };
}
