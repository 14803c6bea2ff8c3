/**
 * Simulates the phases of a cold store: standby, delay before cooling, cooling, defrost, and dripping. In the last
 * phase, the water from the defrost drips off before the device cools again.
 */
import { createCountdown } from '../parts/countdown.mts';
import type { Device } from '../device.mts';
import { clamp, roundToTenth } from '../parts/ranges.mts';
import { chooseSteadyTarget, moveReadingTowards } from '../parts/state.mts';

/**
 * Positions in the status array. `reading` is the temperature of the room. `coil` is the temperature of the cooling
 * coil, on which ice forms.
 */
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

/** Positions in the list of cooling settings (`coolingRecord`). `delay` is in seconds. */
export const coolingPositions = {
  delay: 0,
  highAlarm: 1,
  lowAlarm: 2,
  highAlarmEnabled: 3,
  lowAlarmEnabled: 4,
  totalMinutes: 5,
} as const;

/** Positions in the list of defrost settings (`defrostRecord`). */
export const defrostPositions = {
  dripMinutes: 0,
  maxCoilTemperature: 1,
  coilLimitEnabled: 2,
  totalMinutes: 3,
} as const;

const [STANDBY, DELAY, COOLING, DEFROST, DRIP] = [0, 1, 2, 3, 4];
/** The values of `defrostMode`. `MANUAL` and `AUTOMATIC` are also values of `coolMode`. */
const [MANUAL, AUTOMATIC, CYCLE] = [0, 1, 2];
/** The third value of `coolMode`: the device cools only while a slot of the schedule is active. */
const TIMED = 2;
/** The values of `alarm`. */
const alarms = { none: 0, sensorLost: 1, tooWarm: 2, tooCold: 3 };
const MINUTE = 60_000;

/** `reportStatus` runs after each change that a command or a timer has caused. */
export function createColdStoreControl(device: Device, reportStatus: () => void) {
  const state = [1, 2, 0, -19.6, 0, 1, -16, -20, 4, 1, -26, 8, 20, 0, 0, 0, 0, 0, 1, 0, 0, 8, 20, 1104, 107, -19];
  const coolingRecord: [number, number, number, number, number, number] = [30, -5, -30, 1, 0, 7935];
  const defrostRecord: [number, number, number, number] = [3, 12, 1, 425];
  const getValue = (name: keyof typeof positions) => state[positions[name]]!;
  let isSensorLost = false;
  let isSlotActive = false;
  let runTimesCountedUntil = device.environment.now();

  const phaseTimer = createCountdown(device, updateAndReport);
  const manualCoolingTimer = createCountdown(device, updateAndReport);
  /**
   * The remaining time of a manual or periodic defrost. An automatic defrost has no timer. It ends when the coil is
   * warm enough.
   */
  const defrostTimer = createCountdown(device, updateAndReport);
  const cycleTimer = createCountdown(device, () => {
    defrostTimer.start(getValue('cycleMinutes') * MINUTE);
    updateAndReport();
  });

  /** Whether the device should defrost now. */
  function needsDefrost() {
    const [, maxCoilTemperature, coilLimitEnabled] = defrostRecord;
    if (!getValue('defrostEnabled')) return false;
    if (coilLimitEnabled && getValue('coil') >= maxCoilTemperature) return false;
    if (getValue('defrostMode') !== AUTOMATIC) return defrostTimer.isRunning;
    // An automatic defrost begins at the start temperature of the coil, and lasts until the stop temperature.
    const isBelowStop = getValue('coil') < getValue('defrostStop');
    const hasBegun = getValue('phase') === DEFROST || getValue('coil') <= getValue('defrostStart');
    return isBelowStop && hasBegun;
  }

  /** Whether the device should cool now. Cooling that has started continues until the stop temperature is reached. */
  function needsCooling() {
    if (getValue('coolMode') === MANUAL) return manualCoolingTimer.isRunning;
    if (getValue('coolMode') === TIMED && !isSlotActive) return false;
    if (isSensorLost || getValue('reading') <= getValue('coolStop')) return false;
    const hasStarted = getValue('phase') === DELAY || getValue('phase') === COOLING;
    return hasStarted || getValue('reading') >= getValue('coolStart');
  }

  /** Returns the phase that should follow now. This can also be the present phase. */
  function findNextPhase() {
    const phase = getValue('phase');
    if (!getValue('power')) return STANDBY;
    // Only a manual or periodic defrost can interrupt the dripping.
    if (phase === DRIP && phaseTimer.isRunning && !defrostTimer.isRunning) return DRIP;
    if (needsDefrost()) return DEFROST;
    if (phase === DEFROST) return DRIP;

    if (!needsCooling()) return STANDBY;
    if (phase === COOLING) return COOLING;
    if (phase === DELAY) return phaseTimer.isRunning ? DELAY : COOLING;
    const hasDelay = Boolean(coolingRecord[coolingPositions.delay]);
    return hasDelay ? DELAY : COOLING;
  }

  function getAlarmCode() {
    const [, highAlarm, lowAlarm, highAlarmEnabled, lowAlarmEnabled] = coolingRecord;
    if (isSensorLost) return alarms.sensorLost;
    if (highAlarmEnabled && getValue('reading') >= highAlarm) return alarms.tooWarm;
    if (lowAlarmEnabled && getValue('reading') <= lowAlarm) return alarms.tooCold;
    return alarms.none;
  }

  /** Updates the phase, the timers, the total running times and the alarm in the status array. */
  function updateState() {
    // The minutes since the last call belong to the present phase. The next phase only begins below.
    const minutes = Math.floor((device.environment.now() - runTimesCountedUntil) / MINUTE);
    runTimesCountedUntil += minutes * MINUTE;
    if (getValue('phase') === COOLING) coolingRecord[coolingPositions.totalMinutes] += minutes;
    if (getValue('phase') === DEFROST) defrostRecord[defrostPositions.totalMinutes] += minutes;

    const phase = findNextPhase();
    if (phase !== getValue('phase')) {
      phaseTimer.stop();
      if (phase === DELAY) phaseTimer.start(coolingRecord[coolingPositions.delay] * 1000);
      if (phase === DRIP) phaseTimer.start(defrostRecord[defrostPositions.dripMinutes] * MINUTE);
      state[positions.phase] = phase;
    }
    if (phase !== DEFROST) defrostTimer.stop();
    const canCoolManually = getValue('power') && getValue('coolMode') === MANUAL;
    if (!canCoolManually) manualCoolingTimer.stop();
    const defrostsPeriodically = getValue('power') && getValue('defrostMode') === CYCLE;
    if (!defrostsPeriodically) cycleTimer.stop();
    else if (!cycleTimer.isRunning) cycleTimer.start(getValue('cycleHours') * 60 * MINUTE);

    state[positions.phaseSecondsLeft] = phaseTimer.secondsLeft;
    state[positions.manualCoolMinutesLeft] = Math.ceil(manualCoolingTimer.secondsLeft / 60);
    state[positions.manualDefrostSecondsLeft] = getValue('defrostMode') === MANUAL ? defrostTimer.secondsLeft : 0;
    state[positions.alarm] = getAlarmCode();
  }

  function updateAndReport() {
    updateState();
    reportStatus();
  }

  /** Starts a manual defrost from the beginning. In the other defrost modes, only updates and reports the status. */
  function restartManualDefrost() {
    if (getValue('defrostMode') === MANUAL) defrostTimer.start(getValue('manualDefrostMinutes') * MINUTE);
    updateAndReport();
  }

  /** Returns the temperature towards which the simulated room temperature moves. */
  function chooseTargetReading() {
    if (getValue('phase') === COOLING) return -35;
    const reading = getValue('reading');
    const isHolding =
      getValue('phase') === STANDBY &&
      getValue('power') &&
      getValue('coolMode') === AUTOMATIC &&
      reading > getValue('coolStop') &&
      reading < getValue('coolStart');
    return isHolding ? chooseSteadyTarget(device, reading) : 8;
  }

  /**
   * Returns the temperature towards which the simulated coil temperature moves. The coil gets hot during a defrost, and
   * is colder than the room during cooling.
   */
  function chooseTargetCoilTemperature() {
    if (getValue('phase') === DEFROST) return 40;
    return getValue('reading') - (getValue('phase') === COOLING ? 7 : 0);
  }

  return {
    state,
    coolingRecord,
    defrostRecord,
    updateState,
    updateAndReport,
    /**
     * Starts manual cooling from the beginning. In the other cooling modes, `updateState` immediately stops the timer
     * that this function starts.
     */
    restartManualCooling() {
      manualCoolingTimer.start(getValue('manualCoolHours') * 60 * MINUTE);
      updateAndReport();
    },
    restartManualDefrost,
    /**
     * Call this after a change of `defrostMode`. Ends a manual or periodic defrost. If the new mode is manual, starts a
     * defrost.
     */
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
    /** Moves the simulated temperatures by one step and updates the state. Doesn't send a report. */
    simulate() {
      if (!isSensorLost)
        state[positions.reading] = moveReadingTowards(device, getValue('reading'), chooseTargetReading());
      const coil = getValue('coil');
      state[positions.coil] = roundToTenth(coil + clamp((chooseTargetCoilTemperature() - coil) / 4, -2, 2));
      updateState();
    },
  };
}
