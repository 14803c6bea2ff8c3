/**
 * The programs of a regulator, or of one channel of a multi-channel controller. Timers and loop timers switch the relay
 * in manual mode. All other programs run in smart mode.
 */
import type { Device, CommandHandler } from '../device.mts';
import { ACTIONS, LOOPS, regulatorProgramKinds, TIMERS } from './kinds.mts';
import { ProgramPlayer } from './ProgramPlayer.mts';
import { createProgramClock, getProgramPhase, createProgramRunner } from './programRunner.mts';
import { toArray, type StoredPrograms } from './store.mts';

const [RELAY, MODE, POWER, UNIT] = [0, 1, 2, 4];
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

  const loopPlayer = new ProgramPlayer(createProgramClock(device), step => {
    if (step) {
      state[MODE] = MANUAL;
      state[RELAY] = step.values![0] ? 1 : 0;
    } else if (state[MODE] === MANUAL) {
      state[RELAY] = 0;
    }
    reportChange();
  });
  const { handlers, store, player, start } = createProgramRunner(
    device,
    {
      kinds: regulatorProgramKinds,
      topicName,
      otherPlayer: loopPlayer,
      getUnit: () => String(state[UNIT]),
      isPowered: () => !!state[POWER],
      reportChange,
      onCountChanged: reportChange,
      applyStep(step) {
        if (step) state[MODE] = SMART;
      },
      startOutsidePlayer(record) {
        const type = record[1];
        if (type === LOOPS) {
          loopPlayer.start(regulatorProgramKinds[LOOPS]!, record, []);
          return true;
        }
        if (type !== TIMERS) return false;
        loopPlayer.stop();
        state[MODE] = MANUAL;
        state[RELAY] = record[5] ? 1 : 0;
        reportChange();
        return true;
      },
    },
    storedPrograms,
  );

  isSetUp = true;

  function createProgramStatus() {
    const { step, secondsLeft, isPaused } = player;
    if (!step) return undefined;
    const [id, type] = step.record;
    const values = step.values ?? host.getUserThresholds();
    return [id, step.name, secondsLeft, step.runsLeft, ...values, Number(isPaused), type, getProgramPhase(step)];
  }
  function createLoopStatus() {
    const { step, secondsLeft } = loopPlayer;
    return step ? [step.name, secondsLeft, step.runsLeft] : undefined;
  }

  const regulatorHandlers: Record<string, CommandHandler> = {
    rTimeTotal: () => device.reply({ method: 'rTimeTotal', param: store.getCounts().slice(TIMERS) }, topicName),
    CircleStart: ({ param }) => start(store.findRecord(LOOPS, toArray(param)[0])),
    CircleStop({ param }) {
      if (toArray(param)[0] !== 1) return;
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
