/** Stores, starts and reports the programs of a power supply or a regulator. */
import type { Clock } from '../../clock.mts';
import type { Device, CommandHandler } from '../device.mts';
import { causes } from '../parts/switchLog.mts';
import { SCANS, SEQUENCES, type ProgramKind, type StoredProgram } from './kinds.mts';
import { ProgramPlayer, type RunningStep } from './ProgramPlayer.mts';
import { toArray, createProgramStore, type StoredPrograms } from './store.mts';

/** The device that runs the programs. */
interface ProgramHost {
  kinds: ProgramKind[];
  /** The topic name of the device's reports. */
  topicName: string;
  getUnit(): string;
  /** Programs can only start while this returns true. */
  isPowered(): boolean;
  /** Applies a step to the device. Gets `undefined` when the program ends. */
  applyStep(step: RunningStep | undefined): void;
  /** Reports the device's status. */
  reportChange(): void;
  /**
   * Starts a program that doesn't use the runner's own player, such as a timer. Returns false if the program needs the
   * runner's player.
   */
  startOutsidePlayer?(record: StoredProgram): boolean;
  /** Another player that runs programs from the same store. */
  otherPlayer?: ProgramPlayer;
  onCountChanged?(): void;
}

/**
 * Returns a code for the running program. A sequence has the code 1, and 2 in the pause between two runs. A scan or
 * curve has the code 3, and 4 in the pause. The code is 0 for all other programs, and if no program is running.
 */
export function getProgramPhase(step: RunningStep | undefined) {
  if (!step || step.record[1] > SCANS) return 0;
  return step.record[1] * 2 + (step.isPause ? 2 : 1);
}

/**
 * Returns a copy of the sandbox clock for running programs. If a callback of its `runAt` switches an output, the
 * operation log names a timer as the cause.
 */
export const createProgramClock = ({ environment, switchLog }: Device): Clock => ({
  ...environment,
  runAt: (time, callback) => environment.runAt(time, () => switchLog.runWithCause(causes.timer, callback)),
});

export function createProgramRunner(device: Device, host: ProgramHost, storedPrograms: StoredPrograms) {
  const player = new ProgramPlayer(createProgramClock(device), step => {
    host.applyStep(step);
    reportIfChanged();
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
        for (const anyPlayer of [player, host.otherPlayer]) {
          const [runningId, runningType] = anyPlayer?.step?.record ?? [];
          if (runningId === id && runningType === type) anyPlayer?.stop();
        }
      },
    },
    storedPrograms,
  );

  function startProgram(record: StoredProgram | undefined) {
    if (!record || !host.isPowered()) return;
    const isStarted = host.startOutsidePlayer?.(record);
    if (!isStarted) player.start(host.kinds[record[1]]!, record, store.actions);
  }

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

  function reportIfChanged() {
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
      player.setPaused(paused === 1);
      reportIfChanged();
    },
    AiStop({ param }) {
      if (toArray(param)[0] !== 1) return;
      if (player.step) player.stop();
      else reportIfChanged();
    },
  };
  return { handlers, store, player, start: startProgram };
}
