/** Programs on a regulator or a channel. They run in smart mode; timers and loop timers work the relay in manual mode. */
import type { Device, CommandHandler } from '../device.mts';
import { ACTIONS, LOOPS, regulatorKinds, TIMERS } from './kinds.mts';
import { ProgramPlayer } from './ProgramPlayer.mts';
import { createProgramClock, getPhase, createPrograms } from './programs.mts';
import { toList, type StoredPrograms } from './store.mts';

const [RELAY, MODE, POWER, UNIT] = [0, 1, 2, 4];
const [MANUAL, SMART] = [1, 2];

interface RegulatorHost {
  state: unknown[];
  /** The word of the topic on which it reports. */
  topicName: string;
  /** Settles and reports. */
  updateAndReport(): void;
  /** Where it starts and stops when no program says otherwise. */
  getOwnThresholds(): number[];
}

export function createRegulatorPrograms(device: Device, host: RegulatorHost, storedPrograms: StoredPrograms = {}) {
  const { state, topicName } = host;
  /** A seeded loop begins while the regulator is still being put together. */
  let isComplete = false;
  const reportChange = () => isComplete && host.updateAndReport();

  const loopPlayer = new ProgramPlayer(createProgramClock(device), step => {
    if (step) Object.assign(state, { [MODE]: MANUAL, [RELAY]: step.values![0] ? 1 : 0 });
    else if (state[MODE] === MANUAL) state[RELAY] = 0;
    reportChange();
  });
  const { handlers, store, player, start } = createPrograms(
    device,
    {
      kinds: regulatorKinds,
      topicName,
      otherPlayer: loopPlayer,
      getUnit: () => String(state[UNIT]),
      isPowered: () => !!state[POWER],
      reportChange,
      onCountChanged: reportChange,
      applyStep(step) {
        if (step) state[MODE] = SMART;
      },
      startsItself(record) {
        if (record[1] === LOOPS) loopPlayer.start(regulatorKinds[LOOPS]!, record, []);
        if (record[1] === TIMERS) {
          loopPlayer.stop();
          Object.assign(state, { [MODE]: MANUAL, [RELAY]: record[5] ? 1 : 0 });
          reportChange();
        }
        return record[1] >= TIMERS;
      },
    },
    storedPrograms,
  );

  isComplete = true;

  function createProgramStatus() {
    const { step, secondsLeft, isPaused } = player;
    if (!step) return undefined;
    const [id, type] = step.record;
    const values = step.values ?? host.getOwnThresholds();
    return [id, step.name, secondsLeft, step.runsLeft, ...values, Number(isPaused), type, getPhase(step)];
  }
  const createLoopStatus = () =>
    loopPlayer.step && [loopPlayer.step.name, loopPlayer.secondsLeft, loopPlayer.step.runsLeft];

  const ownHandlers: Record<string, CommandHandler> = {
    rTimeTotal: () => device.reply({ method: 'rTimeTotal', param: store.getCounts().slice(TIMERS) }, topicName),
    CircleStart: ({ param }) => start(store.find(LOOPS, toList(param)[0])),
    CircleStop({ param }) {
      if (toList(param)[0] !== 1) return;
      if (loopPlayer.step) loopPlayer.stop();
      else reportChange();
    },
  };

  return {
    handlers: { ...handlers, ...ownHandlers },
    controls: store.controls,
    /** Ends what cannot go on, since the power or its mode is gone. */
    stopIfBlocked() {
      if (!state[POWER] || state[MODE] !== SMART) player.stop();
      if (!state[POWER] || state[MODE] !== MANUAL) loopPlayer.stop();
    },
    /** Where the running program starts and stops regulating. */
    getThresholds: () =>
      !player.step || player.step.isPause ? undefined : (player.step.values ?? host.getOwnThresholds()),
    /** A loop timer works the output, whatever is measured. */
    isLoopRunning: () => loopPlayer.step !== undefined,
    /** What a single regulator reports beside its array. */
    getRunningPrograms: () => ({ ai: createProgramStatus(), lop: createLoopStatus() }),
    /** What a controller with channels reports of each. */
    createChannelRecord() {
      const counts = store.getCounts();
      return {
        lop: [counts.slice(TIMERS), createLoopStatus() ?? []],
        ai: [counts.slice(0, ACTIONS), createProgramStatus() ?? []],
      };
    },
  };
}
