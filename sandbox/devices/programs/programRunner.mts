/** Stores, starts and reports the programs of a power supply or a regulator. */
import type { Clock } from '../../clock.mts';
import type { Device, CommandHandler } from '../device.mts';
import { toArray } from '../parts/ranges.mts';
import { causes } from '../parts/switchLog.mts';
import { SCANS, SEQUENCES, type ProgramKind, type StoredProgram } from './kinds.mts';
import { ProgramPlayer, type RunningStep } from './ProgramPlayer.mts';
import { createProgramStore, type StoredPrograms } from './store.mts';

/** The device that runs the programs. */
interface ProgramHost {
  kinds: ProgramKind[];
  /** The topic name of the device's reports. */
  topicName: string;
  /** Returns the unit of the thresholds in the programs, such as "C". Empty for a power supply. */
  getUnit(): string;
  /** Programs can only start while this returns true. */
  isPowered(): boolean;
  /** Applies a step to the device. Gets `undefined` when the program ends. */
  applyStep(step: RunningStep | undefined): void;
  /** Reports the device's status. */
  reportChange(): void;
  /** Starts a timer or a loop timer. Returns false for all other programs, which need the player of the runner. */
  startTimerOrLoop?(record: StoredProgram): boolean;
  /** The player for loop timers, which repeatedly switch a relay on and off. Only regulators have them. */
  loopPlayer?: ProgramPlayer;
  onCountChanged?(): void;
}

/**
 * Returns a code for the running program. A sequence has the code 1, and 2 in the pause between two runs. A scan or
 * curve has the code 3, and 4 in the pause. The code is 0 for all other programs, and if no program is running.
 */
export function getProgramPhase(step: RunningStep | undefined) {
  if (!step) return 0;
  const [, type] = step.record;
  if (type === SEQUENCES) return step.isPause ? 2 : 1;
  if (type === SCANS) return step.isPause ? 4 : 3;
  return 0;
}

/**
 * Returns a copy of the sandbox clock for running programs. If a callback of its `runAt` switches an output, the
 * operation log names a timer as the cause.
 */
export const createProgramClock = ({ environment, switchLog }: Device): Clock => ({
  ...environment,
  runAt: (time, callback) => environment.runAt(time, () => switchLog.runWithCause(causes.timer, callback)),
});

/** Creates the store and the player for a device's programs, and the handlers of all program commands. */
export function createProgramRunner(device: Device, host: ProgramHost, storedPrograms: StoredPrograms) {
  const player = new ProgramPlayer(createProgramClock(device), step => {
    host.applyStep(step);
    reportProgramAndDeviceStatus();
  });
  const store = createProgramStore(
    createProgramClock(device),
    host.kinds,
    {
      reply: report => device.reply(report, host.topicName),
      getUnit: () => host.getUnit(),
      onCountChanged: () => host.onCountChanged?.(),
      onDue: startProgram,
      onDeletedOrDisabled(type, id) {
        for (const anyPlayer of [player, host.loopPlayer]) {
          const [runningId, runningType] = anyPlayer?.step?.record ?? [];
          if (runningId === id && runningType === type) anyPlayer?.stop();
        }
      },
    },
    storedPrograms,
  );

  function startProgram(record: StoredProgram | undefined) {
    if (!record || !host.isPowered()) return;
    const [, type] = record;
    const isStarted = host.startTimerOrLoop?.(record);
    if (!isStarted) player.start(host.kinds[type]!, record, store.actions);
  }

  /** The elements of `param` are: phase, name, id, unfinished runs, and whether the program is paused. */
  const createStatusReport = () => {
    const { step, isPaused } = player;
    const phase = getProgramPhase(step);
    if (!step || !phase) return { method: 'AiStatus', param: [0, '', 0, 0, 0] };
    return { method: 'AiStatus', param: [phase, step.name, step.record[0], step.runsLeft, Number(isPaused)] };
  };
  /**
   * The last reported program status, as JSON. `undefined` while the device is being created. During that time, nothing
   * is reported, even if a program is already running.
   */
  let lastReported: string | undefined;

  /**
   * Reports the program status if it has changed, and then always the status of the device. Reports nothing while the
   * device is being created.
   */
  function reportProgramAndDeviceStatus() {
    if (lastReported === undefined) return;
    const text = JSON.stringify(createStatusReport());
    if (text !== lastReported) {
      lastReported = text;
      device.sendRawReport(host.topicName, text);
    }
    host.reportChange();
  }

  if (storedPrograms.running) startProgram(store.findRecord(...storedPrograms.running));
  lastReported = JSON.stringify(createStatusReport());

  const handlers: Record<string, CommandHandler> = {
    ...store.handlers,
    AiStatus: () => device.reply(createStatusReport(), host.topicName),
    AiStart({ param }) {
      const [type, id] = toArray(param);
      if (type === SEQUENCES || type === SCANS) startProgram(store.findRecord(type, id));
    },
    AiPause({ param }) {
      const [paused] = toArray(param);
      if (paused !== 0 && paused !== 1) return;
      if (paused) player.pause();
      else player.resume();
      reportProgramAndDeviceStatus();
    },
    AiStop({ param }) {
      const [shouldStop] = toArray(param);
      if (shouldStop !== 1) return;
      // Report even if no program is running, so that the app gets a reply.
      if (player.step) player.stop();
      else reportProgramAndDeviceStatus();
    },
  };
  return { handlers, store, player, start: startProgram };
}
