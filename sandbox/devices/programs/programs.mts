/** What supplies and regulators do alike with their programs: keep them, start them, and tell what runs. */
import type { Clock } from '../../clock.mts';
import type { Device, CommandHandler } from '../device.mts';
import { causes } from '../parts/switchLog.mts';
import { SCANS, SEQUENCES, type ProgramKind, type StoredProgram } from './kinds.mts';
import { ProgramPlayer, type RunningStep } from './ProgramPlayer.mts';
import { toList, createProgramStore, type StoredPrograms } from './store.mts';

interface ProgramHost {
  kinds: ProgramKind[];
  /** The word of the topic on which it reports. */
  topicName: string;
  getUnit(): string;
  /** Without power nothing starts. */
  isPowered(): boolean;
  /** Puts a step into effect; with none, the program is over. */
  applyStep(step: RunningStep | undefined): void;
  /** Reports its state. */
  reportChange(): void;
  /** Says true when it has dealt with a record that is none for the player. */
  startsItself?(record: StoredProgram): boolean;
  /** Another player of the same store. */
  otherPlayer?: ProgramPlayer;
  onCountChanged?(): void;
}

/** 1 a sequence, 3 a scan or a curve, and one more between two of their runs. Other programs have no state. */
export function getPhase(step: RunningStep | undefined) {
  if (!step || step.record[1] > SCANS) return 0;
  return step.record[1] * 2 + (step.isPause ? 2 : 1);
}

/** The desk's clock, with all that a program switches at its time logged as a timer's doing. */
export const createProgramClock = ({ environment, switchLog }: Device): Clock => ({
  ...environment,
  runAt: (time, callback) => environment.runAt(time, () => switchLog.withCause(causes.timer, callback)),
});

export function createPrograms(device: Device, host: ProgramHost, storedPrograms: StoredPrograms) {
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
      onDue: start,
      onWithdrawn(type, id) {
        for (const runningPlayer of [player, host.otherPlayer])
          if (runningPlayer?.step?.record[0] === id && runningPlayer.step.record[1] === type) runningPlayer.stop();
      },
    },
    storedPrograms,
  );

  function start(record: StoredProgram | undefined) {
    if (record && host.isPowered() && !host.startsItself?.(record))
      player.start(host.kinds[record[1]]!, record, store.actions);
  }

  const createStatus = () => {
    const { step, isPaused } = player;
    const phase = getPhase(step);
    const param =
      step && phase ? [phase, step.name, step.record[0], step.runsLeft, Number(isPaused)] : [0, '', 0, 0, 0];
    return { method: 'AiStatus', param };
  };
  /** Nothing while the device is being put together: a seeded program begins without a word. */
  let lastReported: string | undefined;

  function reportIfChanged() {
    if (lastReported === undefined) return;
    const text = JSON.stringify(createStatus());
    if (text !== lastReported) device.sendUnnamedReport(host.topicName, (lastReported = text));
    host.reportChange();
  }

  if (storedPrograms.running) start(store.find(...storedPrograms.running));
  lastReported = JSON.stringify(createStatus());

  const handlers: Record<string, CommandHandler> = {
    ...store.handlers,
    AiStatus: () => device.reply(createStatus(), host.topicName),
    AiStart({ param }) {
      const [type, id] = toList(param);
      if (type === SEQUENCES || type === SCANS) start(store.find(type, id));
    },
    AiPause({ param }) {
      const [paused] = toList(param);
      if (paused !== 0 && paused !== 1) return;
      player.setPaused(paused === 1);
      reportIfChanged();
    },
    AiStop({ param }) {
      if (toList(param)[0] !== 1) return;
      if (player.step) player.stop();
      else reportIfChanged();
    },
  };
  return { handlers, store, player, start };
}
