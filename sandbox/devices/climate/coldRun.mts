/** How a cold store runs: from standby through the cooling delay to cooling, and through defrost and drip back again. */
import { deadline } from '../parts/deadline.mts';
import type { Device } from '../device.mts';
import { oneDecimal } from '../parts/ranges.mts';
import { atRest, drift } from '../parts/state.mts';

/** The places of the status array. */
export const at = {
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
export function coldRun(device: Device, report: () => void) {
  const state = [1, 2, 0, -19.6, 0, 1, -16, -20, 4, 1, -26, 8, 20, 0, 0, 0, 0, 0, 1, 0, 0, 8, 20, 1104, 107, -19];
  /** Delay in seconds, high and low alarm, their two switches, minutes of cooling so far. */
  const cooling: [number, number, number, number, number, number] = [30, -5, -30, 1, 0, 7935];
  /** Minutes of drip, stop temperature, its switch, minutes of defrost so far. */
  const defrost: [number, number, number, number] = [3, 12, 1, 425];
  const n = (place: number) => state[place]!;
  let sensorLost = false;
  let slotHolds = false;
  let counted = device.world.now();

  const phaseEnd = deadline(device, changed);
  const manualCooling = deadline(device, changed);
  /** A defrost by hand or of the cycle; the automatic one goes by the coil alone. */
  const timedDefrost = deadline(device, changed);
  const cycle = deadline(device, () => {
    timedDefrost.set(n(at.cycleMinutes) * MINUTE);
    changed();
  });

  function wantsDefrost() {
    if (!n(at.defrostOn) || (defrost[2] && n(at.coil) >= defrost[1])) return false;
    if (n(at.defrostMode) !== AUTOMATIC) return timedDefrost.runs;
    return n(at.coil) < n(at.defrostStop) && (n(at.phase) === DEFROST || n(at.coil) <= n(at.defrostStart));
  }

  function wantsCooling() {
    if (n(at.coolMode) === MANUAL) return manualCooling.runs;
    if (n(at.coolMode) === TIMED && !slotHolds) return false;
    if (sensorLost || n(at.reading) <= n(at.coolStop)) return false;
    return n(at.phase) === DELAY || n(at.phase) === COOLING || n(at.reading) >= n(at.coolStart);
  }

  function nextPhase() {
    const phase = n(at.phase);
    if (!n(at.power)) return STANDBY;
    if (phase === DRIP && phaseEnd.runs && !timedDefrost.runs) return DRIP;
    if (wantsDefrost()) return DEFROST;
    if (phase === DEFROST) return DRIP;
    if (!wantsCooling()) return STANDBY;
    if (phase === DELAY) return phaseEnd.runs ? DELAY : COOLING;
    return phase === COOLING || !cooling[0] ? COOLING : DELAY;
  }

  function settle() {
    const minutes = Math.floor((device.world.now() - counted) / MINUTE);
    counted += minutes * MINUTE;
    if (n(at.phase) === COOLING) cooling[5] += minutes;
    if (n(at.phase) === DEFROST) defrost[3] += minutes;

    const phase = nextPhase();
    if (phase !== n(at.phase)) {
      phaseEnd.clear();
      if (phase === DELAY) phaseEnd.set(cooling[0] * 1000);
      if (phase === DRIP) phaseEnd.set(defrost[0] * MINUTE);
      state[at.phase] = phase;
    }
    if (phase !== DEFROST) timedDefrost.clear();
    if (!n(at.power) || n(at.coolMode) !== MANUAL) manualCooling.clear();
    if (!n(at.power) || n(at.defrostMode) !== CYCLE) cycle.clear();
    else if (!cycle.runs) cycle.set(n(at.cycleHours) * 60 * MINUTE);

    state[at.phaseSeconds] = phaseEnd.seconds;
    state[at.coolLeft] = Math.ceil(manualCooling.seconds / 60);
    state[at.defrostLeft] = n(at.defrostMode) === MANUAL ? timedDefrost.seconds : 0;
    const [, high, low, highOn, lowOn] = cooling;
    state[at.alarm] = sensorLost ? 1 : highOn && n(at.reading) >= high ? 2 : lowOn && n(at.reading) <= low ? 3 : 0;
  }

  function changed() {
    settle();
    report();
  }

  function startDefrost() {
    if (n(at.defrostMode) === MANUAL) timedDefrost.set(n(at.defrostMinutes) * MINUTE);
    changed();
  }

  return {
    state,
    cooling,
    defrost,
    settle,
    changed,
    /** Choosing the manual mode, or its time while in it, starts a run of that time. */
    startCooling() {
      manualCooling.set(n(at.coolHours) * 60 * MINUTE);
      changed();
    },
    startDefrost,
    chooseDefrost() {
      timedDefrost.clear();
      startDefrost();
    },
    restartCycle() {
      cycle.clear();
      changed();
    },
    inSlot(holds: boolean) {
      slotHolds = holds;
      changed();
    },
    sensor(there: boolean) {
      sensorLost = !there;
      changed();
    },
    /** A moment passes, and nobody is told. */
    live() {
      const [reading, cools] = [n(at.reading), n(at.phase) === COOLING];
      const holds =
        n(at.phase) === STANDBY &&
        n(at.power) &&
        n(at.coolMode) === AUTOMATIC &&
        reading > n(at.coolStop) &&
        reading < n(at.coolStart);
      if (!sensorLost) state[at.reading] = drift(device, reading, cools ? -35 : holds ? atRest(device, reading) : 8);
      // The coil is small and follows fast: far below the room while it cools, up under the defrost heater.
      const target = n(at.phase) === DEFROST ? 40 : n(at.reading) - (cools ? 7 : 0);
      state[at.coil] = oneDecimal(n(at.coil) + Math.max(-2, Math.min(2, (target - n(at.coil)) / 4)));
      settle();
    },
  };
}
