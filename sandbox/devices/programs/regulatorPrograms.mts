/**
 * The programs of a regulator, or of one channel of a multi-channel controller. Timers and loop timers switch the relay
 * directly, in manual mode. All other programs run in smart mode: they determine the thresholds at which the relay
 * switches.
 */
import type { Device, CommandHandler } from '../device.mts';
import { toArray } from '../parts/ranges.mts';
import { ACTIONS, LOOPS, regulatorProgramKinds, TIMERS, type StoredProgram } from './kinds.mts';
import { ProgramPlayer } from './ProgramPlayer.mts';
import { createProgramClock, getProgramPhase, createProgramRunner } from './programRunner.mts';
import type { StoredPrograms } from './store.mts';

/** Positions in the status array. */
const [RELAY, MODE, POWER, UNIT] = [0, 1, 2, 4];
/** Two values of `MODE`. */
const [MANUAL, SMART] = [1, 2];

interface RegulatorHost {
  state: unknown[];
  /** The topic name of the device's reports. */
  topicName: string;
  /** Updates the output and reports the status. */
  updateAndReport(): void;
  /**
   * Returns the start and the stop threshold that the user has set. These thresholds apply while no program changes
   * them.
   */
  getUserThresholds(): number[];
}

export function createRegulatorPrograms(device: Device, host: RegulatorHost, storedPrograms: StoredPrograms = {}) {
  const { state, topicName } = host;
  /**
   * False while the regulator is being created. During that time, `reportChange` does nothing: a loop timer may already
   * be running, but the regulator can't report yet.
   */
  let isSetUp = false;
  const reportChange = () => {
    if (isSetUp) host.updateAndReport();
  };

  /** Runs the loop timers. All other programs use the player of `createProgramRunner`. */
  const loopPlayer = new ProgramPlayer(createProgramClock(device), step => {
    if (step) {
      state[MODE] = MANUAL;
      state[RELAY] = step.values![0] ? 1 : 0;
    } else if (state[MODE] === MANUAL) {
      state[RELAY] = 0;
    }
    reportChange();
  });
  /** Switches the relay, as a timer demands. Its last value is 1 for on and 0 for off. */
  const runTimer = ({ 5: shouldBeOn }: StoredProgram) => {
    loopPlayer.stop();
    state[MODE] = MANUAL;
    state[RELAY] = shouldBeOn ? 1 : 0;
    reportChange();
  };
  const { handlers, store, player, start } = createProgramRunner(
    device,
    {
      kinds: regulatorProgramKinds,
      topicName,
      loopPlayer,
      getUnit: () => String(state[UNIT]),
      isPowered: () => !!state[POWER],
      reportChange,
      onCountChanged: reportChange,
      applyStep(step) {
        if (step) state[MODE] = SMART;
      },
      startTimerOrLoop(record) {
        const [, type] = record;
        if (type === LOOPS) loopPlayer.start(regulatorProgramKinds[LOOPS]!, record, []);
        if (type === TIMERS) runTimer(record);
        return type === LOOPS || type === TIMERS;
      },
    },
    storedPrograms,
  );

  isSetUp = true;

  /** Returns what the status report contains about the running program, or `undefined` if none is running. */
  function createProgramStatus() {
    const { step, secondsLeft, isPaused } = player;
    if (!step) return undefined;
    const [id, type] = step.record;
    const values = step.values ?? host.getUserThresholds();
    return [id, step.name, secondsLeft, step.runsLeft, ...values, Number(isPaused), type, getProgramPhase(step)];
  }
  /** Returns what the status report contains about the running loop timer, or `undefined` if none is running. */
  function createLoopStatus() {
    const { step, secondsLeft } = loopPlayer;
    return step ? [step.name, secondsLeft, step.runsLeft] : undefined;
  }

  const regulatorHandlers: Record<string, CommandHandler> = {
    rTimeTotal: () => device.reply({ method: 'rTimeTotal', param: store.getCounts().slice(TIMERS) }, topicName),
    CircleStart({ param }) {
      const [id] = toArray(param);
      start(store.findRecord(LOOPS, id));
    },
    CircleStop({ param }) {
      const [shouldStop] = toArray(param);
      if (shouldStop !== 1) return;
      // Report even if no loop timer is running, so that the app gets a reply.
      if (loopPlayer.step) loopPlayer.stop();
      else reportChange();
    },
  };

  return {
    handlers: { ...handlers, ...regulatorHandlers },
    controls: store.controls,
    /** Stops the programs that can't continue because the power is off or the mode has changed. */
    stopIfBlocked() {
      if (!state[POWER] || state[MODE] !== SMART) player.stop();
      if (!state[POWER] || state[MODE] !== MANUAL) loopPlayer.stop();
    },
    /**
     * Returns the start and the stop threshold of the running program. Returns `undefined` if no program is running,
     * and in the pause between two runs.
     */
    getProgramThresholds() {
      if (!player.step || player.step.isPause) return undefined;
      return player.step.values ?? host.getUserThresholds();
    },
    /** Returns whether a loop timer is running. A running loop timer switches the output regardless of the readings. */
    isLoopRunning: () => loopPlayer.step !== undefined,
    /** Returns the fields of a status report that describe the running programs. */
    getRunningPrograms: () => ({ ai: createProgramStatus(), lop: createLoopStatus() }),
    /** Returns a channel's programs for the overview that a multi-channel controller reports. */
    createChannelOverview() {
      const counts = store.getCounts();
      return {
        lop: [counts.slice(TIMERS), createLoopStatus() ?? []],
        ai: [counts.slice(0, ACTIONS), createProgramStatus() ?? []],
      };
    },
  };
}
