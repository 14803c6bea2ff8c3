/** One regulated value: all of a single regulator, and each channel of a multi-channel controller. */
import { deadline } from '../parts/deadline.mts';
import type { Device, Reaction } from '../device.mts';
import { causes } from '../parts/switchLog.mts';
import { ownFrequency } from '../parts/uploadFrequency.mts';
import { regulatorPrograms } from '../programs/regulatorPrograms.mts';
import type { Programs } from '../programs/store.mts';
import { between, checkedWrites, oneDecimal, onOff, taken, upTo, type Write } from '../parts/ranges.mts';
import { atRest, drift } from '../parts/state.mts';

/** The places of the status array. */
export const at = {
  output: 0,
  mode: 1,
  power: 2,
  reading: 3,
  unit: 4,
  direction: 5,
  first: 6,
  second: 7,
  offset: 8,
  delayOn: 9,
  delay: 10,
  highOn: 11,
  high: 12,
  lowOn: 13,
  low: 14,
  fault: 15,
  beep: 16,
  lock: 17,
  shutdown: 18,
  kind: 19,
  work: 20,
  powerOn: 21,
  inching: 22,
  keepTime: 23,
};

const [AUTOMATIC, MANUAL] = [0, 1];
const value = between(-999.9, 999.9);

const plainSettings: Record<string, Write> = {
  oprate: [at.mode, upTo(2)],
  e_stop: [at.power, onOff],
  sw_dly: [at.delayOn, onOff],
  delay: [at.delay, between(0, 9999)],
  sw_otp: [at.highOn, onOff],
  otp: [at.high, value],
  sw_ltp: [at.lowOn, onOff],
  ltp: [at.low, value],
  beep: [at.beep, onOff],
  lock: [at.lock, onOff],
  alaoff: [at.shutdown, onOff],
  poweron: [at.powerOn, upTo(2)],
  insh_sw: [at.inching, onOff],
  insh_time: [at.keepTime, upTo(99_999)],
};

export type Start = Record<number, unknown> & { programs?: Programs };

/** `word` is that of the topic that it reports on; `after` follows each report of a change. */
export function channel(device: Device, word: string, { programs: held, ...start }: Start = {}, after = () => {}) {
  const state: unknown[] = [0, 0, 1, 21.6, 'C', 0, 20, 24, 0, 0, 5, 0, 60, 0, 2, 0, 1, 0, 0, 0, 0, 2, 0, 10];
  Object.assign(state, start);
  const n = (place: number) => Number(state[place]);
  const humid = () => state[at.unit] === '%';
  /** The odd kinds hold a set value and how far the reading may leave it. */
  const startAndStop = () => n(at.kind) % 2 === 0;
  let sensorLost = n(at.fault) === 1;
  const programs = regulatorPrograms(device, { state, word, changed, own: () => [ownAim().on, ownAim().off] }, held);

  const switchTo = (output: number) => () => {
    state[at.output] = output;
    changed();
  };
  const delayed = deadline(device, switchTo(1));
  const released = deadline(device, switchTo(0));

  function aim() {
    const program = programs.thresholds();
    // A start above the stop cools or dries.
    return program ? { on: program[0]!, off: program[1]!, way: program[0]! > program[1]! ? -1 : 1 } : ownAim();
  }

  function ownAim() {
    const [first, second, way] = [n(at.first), n(at.second), n(at.direction) ? -1 : 1];
    return startAndStop() ? { on: first, off: second, way } : { on: first - second * way, off: first, way };
  }

  function fault() {
    if (sensorLost) return 1;
    if (n(at.highOn) && n(at.reading) >= n(at.high)) return humid() ? 4 : 2;
    if (n(at.lowOn) && n(at.reading) <= n(at.low)) return humid() ? 5 : 3;
    return 0;
  }

  const halted = () => !n(at.power) || (n(at.shutdown) && n(at.fault));
  const regulates = () => !halted() && !sensorLost && (n(at.mode) === AUTOMATIC || programs.thresholds());

  function settle() {
    programs.settle();
    const { on, off, way } = aim();
    const manual = n(at.mode) === MANUAL;
    state[at.fault] = fault();
    const reached = (n(at.reading) - off) * way >= 0;
    const due = regulates() && !reached && !n(at.output) && (n(at.reading) - on) * way <= 0;

    if (halted() || (!manual && (!regulates() || reached))) state[at.output] = 0;
    if (!due || !n(at.delayOn) || !n(at.delay)) {
      delayed.clear();
      if (due) state[at.output] = 1;
    } else if (!delayed.runs) delayed.set(n(at.delay) * 1000);
    if (!manual || !n(at.output) || !n(at.inching)) released.clear();
    state[at.work] = (humid() ? 4 : 0) + (way < 0 ? 2 : 0) + n(at.output);
  }

  function tell() {
    device.say(word, { method: 'tm_return', param: state, ...programs.running(), ERR: 0 });
  }

  function changed() {
    settle();
    tell();
    after();
  }

  /** Start and stop imply the direction. */
  function thresholdChanged() {
    if (startAndStop() && n(at.first) !== n(at.second)) state[at.direction] = Number(n(at.first) > n(at.second));
    changed();
  }

  function switchedByHand() {
    if (n(at.inching)) released.set(n(at.keepTime) * 100);
    changed();
  }

  const hears: Record<string, Reaction> = {
    find: tell,
    ...ownFrequency(device, tell, word),
    ...programs.hears,
    ...checkedWrites(state, plainSettings, changed),
    ...checkedWrites(state, { stemp: [at.first, value], btemp: [at.second, value] }, thresholdChanged, tell),
    ...checkedWrites(state, { relay: [at.output, onOff] }, switchedByHand, tell),
    mode({ param }) {
      const [direction = n(at.direction)] = taken(param, onOff) ?? [];
      if (startAndStop() && direction !== n(at.direction)) state.splice(at.first, 2, n(at.second), n(at.first));
      state[at.direction] = direction;
      changed();
    },
    fix({ param }) {
      const [offset = n(at.offset)] = taken(param, between(-99.9, 99.9)) ?? [];
      state[at.reading] = oneDecimal(n(at.reading) + offset - n(at.offset));
      state[at.offset] = offset;
      changed();
    },
    rself: () => device.sayBare(word, { method: 'rself', param: [n(at.inching), n(at.keepTime)] }),
  };

  /** For the log; nothing where somebody switched it. */
  function why() {
    if (n(at.shutdown) && n(at.fault) > 1) return n(at.fault) % 2 ? causes.tooCold : causes.tooWarm;
    if (n(at.mode) === MANUAL || !n(at.power)) return undefined;
    if (sensorLost) return causes.sensorLost;
    return [causes.heating, causes.cooling, causes.humidifying, causes.drying][n(at.work) >> 1];
  }

  settle();
  device.switching.watch({ isOn: () => n(at.output), why, place: () => ({ channel: word.split('_')[1] }) });
  return {
    state,
    word,
    hears,
    tell,
    settle,
    /** For whoever has written into the array: the output follows, and everybody is told. */
    changed,
    programs,
    /** A moment passes. Says whether that changed anything, and tells nobody. */
    live() {
      const before = String(state);
      const { on, off, way } = aim();
      const [reading, works] = [n(at.reading), n(at.output)];
      const isBetween = (reading - on) * way > 0 && (reading - off) * way < 0;
      const holds = programs.isTimed() || (!works && regulates() && isBetween);
      const target = holds ? atRest(device, reading) : works ? off + 12 * way : on - 6 * way;
      if (!sensorLost)
        state[at.reading] = drift(device, n(at.reading), humid() ? Math.min(99, Math.max(1, target)) : target);
      settle();
      return String(state) !== before;
    },
    controls: {
      ...programs.controls,
      reading(reading: number) {
        state[at.reading] = reading;
        changed();
      },
      sensor(there: boolean) {
        sensorLost = !there;
        changed();
      },
    },
  };
}

export type Channel = ReturnType<typeof channel>;
