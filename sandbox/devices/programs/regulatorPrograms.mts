/** Programs on a regulator or a channel. They run in smart mode; timers and loop timers work the relay in manual mode. */
import type { Device, Reaction } from '../device.mts';
import { ACTIONS, LOOPS, regulatorKinds, TIMERS } from './kinds.mts';
import { Player } from './player.mts';
import { clockOf, phaseOf, programs } from './programs.mts';
import { listOf, type Programs } from './store.mts';

const [RELAY, MODE, POWER, UNIT] = [0, 1, 2, 4];
const [MANUAL, SMART] = [1, 2];

interface Regulated {
  state: unknown[];
  /** The word of the topic on which it reports. */
  word: string;
  /** Settles and reports. */
  changed(): void;
  /** Where it starts and stops when no program says otherwise. */
  own(): number[];
}

export function regulatorPrograms(device: Device, regulated: Regulated, held: Programs = {}) {
  const { state, word } = regulated;
  /** A seeded loop begins while the regulator is still being put together. */
  let whole = false;
  const changed = () => whole && regulated.changed();

  const loop = new Player(clockOf(device), step => {
    if (step) Object.assign(state, { [MODE]: MANUAL, [RELAY]: step.values![0] ? 1 : 0 });
    else if (state[MODE] === MANUAL) state[RELAY] = 0;
    changed();
  });
  const { hears, store, player, start } = programs(
    device,
    {
      kinds: regulatorKinds,
      word,
      beside: loop,
      unit: () => String(state[UNIT]),
      powered: () => !!state[POWER],
      changed,
      counted: changed,
      apply(step) {
        if (step) state[MODE] = SMART;
      },
      starts(record) {
        if (record[1] === LOOPS) loop.start(regulatorKinds[LOOPS]!, record, []);
        if (record[1] === TIMERS) {
          loop.stop();
          Object.assign(state, { [MODE]: MANUAL, [RELAY]: record[5] ? 1 : 0 });
          changed();
        }
        return record[1] >= TIMERS;
      },
    },
    held,
  );

  whole = true;

  function ai() {
    const { step, secondsLeft, paused } = player;
    if (!step) return undefined;
    const [id, type] = step.record;
    const values = step.values ?? regulated.own();
    return [id, step.name, secondsLeft, step.runsLeft, ...values, Number(paused), type, phaseOf(step)];
  }
  const lop = () => loop.step && [loop.step.name, loop.secondsLeft, loop.step.runsLeft];

  const own: Record<string, Reaction> = {
    rTimeTotal: () => device.answer({ method: 'rTimeTotal', param: store.counts().slice(TIMERS) }, word),
    CircleStart: ({ param }) => start(store.find(LOOPS, listOf(param)[0])),
    CircleStop({ param }) {
      if (listOf(param)[0] !== 1) return;
      if (loop.step) loop.stop();
      else changed();
    },
  };

  return {
    hears: { ...hears, ...own },
    controls: store.controls,
    /** Ends what cannot go on, since the power or its mode is gone. */
    settle() {
      if (!state[POWER] || state[MODE] !== SMART) player.stop();
      if (!state[POWER] || state[MODE] !== MANUAL) loop.stop();
    },
    /** Where the running program starts and stops regulating. */
    thresholds: () => (!player.step || player.step.waits ? undefined : (player.step.values ?? regulated.own())),
    /** A loop timer works the output, whatever is measured. */
    isTimed: () => loop.step !== undefined,
    /** What a single regulator reports beside its array. */
    running: () => ({ ai: ai(), lop: lop() }),
    /** What a controller with channels reports of each. */
    record() {
      const counts = store.counts();
      return { lop: [counts.slice(TIMERS), lop() ?? []], ai: [counts.slice(0, ACTIONS), ai() ?? []] };
    },
  };
}
