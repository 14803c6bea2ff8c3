/** What supplies and regulators do alike with their programs: keep them, start them, and tell what runs. */
import type { Clock } from '../../clock.mts';
import type { Device, Reaction } from '../device.mts';
import { causes } from '../parts/switchLog.mts';
import { SCANS, SEQUENCES, type Kind, type Stored } from './kinds.mts';
import { Player, type Playing } from './player.mts';
import { listOf, programStore, type Programs } from './store.mts';

interface Host {
  kinds: Kind[];
  /** The word of the topic on which it reports. */
  word: string;
  unit(): string;
  /** Without power nothing starts. */
  powered(): boolean;
  /** Puts a step into effect; with none, the program is over. */
  apply(step: Playing | undefined): void;
  /** Reports its state. */
  changed(): void;
  /** Says true when it has dealt with a record that is none for the player. */
  starts?(record: Stored): boolean;
  /** Another player of the same store. */
  beside?: Player;
  counted?(): void;
}

/** 1 a sequence, 3 a scan or a curve, and one more between two of their runs. Other programs have no state. */
export function phaseOf(step: Playing | undefined) {
  if (!step || step.record[1] > SCANS) return 0;
  return step.record[1] * 2 + (step.waits ? 2 : 1);
}

/** The desk's clock, with all that a program switches at its time logged as a timer's doing. */
export const clockOf = ({ world, switching }: Device): Clock => ({
  ...world,
  at: (time, act) => world.at(time, () => switching.because(causes.timer, act)),
});

export function programs(device: Device, host: Host, held: Programs) {
  const player = new Player(clockOf(device), step => {
    host.apply(step);
    changed();
  });
  const store = programStore(
    clockOf(device),
    host.kinds,
    {
      answer: report => device.answer(report, host.word),
      unit: () => host.unit(),
      counted: () => host.counted?.(),
      due: start,
      withdrawn(type, id) {
        for (const one of [player, host.beside])
          if (one?.step?.record[0] === id && one.step.record[1] === type) one.stop();
      },
    },
    held,
  );

  function start(record: Stored | undefined) {
    if (record && host.powered() && !host.starts?.(record)) player.start(host.kinds[record[1]]!, record, store.actions);
  }

  const status = () => {
    const { step, paused } = player;
    const phase = phaseOf(step);
    const param = step && phase ? [phase, step.name, step.record[0], step.runsLeft, Number(paused)] : [0, '', 0, 0, 0];
    return { method: 'AiStatus', param };
  };
  /** Nothing while the device is being put together: a seeded program begins without a word. */
  let told: string | undefined;

  function changed() {
    if (told === undefined) return;
    const text = JSON.stringify(status());
    if (text !== told) device.sayBare(host.word, (told = text));
    host.changed();
  }

  if (held.running) start(store.find(...held.running));
  told = JSON.stringify(status());

  const hears: Record<string, Reaction> = {
    ...store.hears,
    AiStatus: () => device.answer(status(), host.word),
    AiStart({ param }) {
      const [type, id] = listOf(param);
      if (type === SEQUENCES || type === SCANS) start(store.find(type, id));
    },
    AiPause({ param }) {
      const [paused] = listOf(param);
      if (paused !== 0 && paused !== 1) return;
      player.pause(paused === 1);
      changed();
    },
    AiStop({ param }) {
      if (listOf(param)[0] !== 1) return;
      if (player.step) player.stop();
      else changed();
    },
  };
  return { hears, store, player, start };
}
