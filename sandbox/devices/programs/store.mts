/** The numbered lists of programs that a device keeps, and the moments at which their records fall due. */
import type { Clock } from '../../clock.mts';
import type { Reaction } from '../device.mts';
import type { Heard } from '../parts/reader.mts';
import { ACTIONS, fits, secondOfDay, TIMERS, type Kind, type Stored } from './kinds.mts';

const [DONE, NO_SUCH_RECORD, FULL, MALFORMED] = [0, 1, 2, 3];

/** What a device holds from the start. */
export interface Programs {
  /** Given the desk's time in Unix seconds. */
  records?: (now: number) => Stored[];
  /** List type and number of the one that runs. */
  running?: [type: number, id: number];
}

interface Keeper {
  answer(report: object): void;
  unit(): string;
  /** An enabled record's time has come. */
  due(record: Stored): void;
  /** The record was deleted or switched off. */
  withdrawn(type: number, id: number): void;
  /** A list has become longer or shorter. */
  counted?(): void;
}

export const listOf = (param: unknown) => (Array.isArray(param) ? (param as unknown[]) : []);

/** The first moment after `now` with this local time of day, on one of these weekdays; no weekday is any. */
function nextStart(now: number, time: number, weekdays: number) {
  const today = new Date(now);
  for (let ahead = 0; ; ahead++) {
    const start = new Date(today.getFullYear(), today.getMonth(), today.getDate() + ahead, 0, 0, secondOfDay(time));
    if (start.getTime() > now && (!weekdays || weekdays & (1 << start.getDay()))) return start.getTime();
  }
}

export function programStore(clock: Clock, kinds: Kind[], keeper: Keeper, { records }: Programs) {
  const lists = kinds.map((): Stored[] => []);
  const planned = new Map<Stored, () => void>();
  let refusal: number | undefined;

  const find = (type: unknown, id: unknown) => lists[type as number]?.find(record => record[0] === id);
  const counts = () => kinds.map(({ most }, type) => [lists[type]!.length, most]);

  function plan(record: Stored) {
    const { at } = kinds[record[1]]!;
    if (!at || !record[2]) return;
    const weekdays = Number(record[3]) & 0x7f;
    const callOff = clock.at(nextStart(clock.now(), Number(record[at.time]), weekdays), () => {
      if (weekdays) plan(record);
      else record[2] = 0;
      keeper.due(record);
    });
    planned.set(record, callOff);
  }

  function take(record: Stored) {
    planned.get(record)?.();
    planned.delete(record);
    const list = lists[record[1]]!;
    list.splice(list.indexOf(record), 1);
  }

  function write(type: number, slots: unknown[]) {
    const [kind, list, record] = [kinds[type]!, lists[type]!, slots as Stored];
    const [id] = record;
    if (!fits(kind, record) || record[1] !== type || !Number.isInteger(id) || id < 1) return MALFORMED;
    const old = find(type, id);
    if (!old && list.length >= kind.most) return FULL;
    // An action row's number is its position, so the table can have no gap.
    if (type === ACTIONS && id > list.length + 1) return NO_SUCH_RECORD;
    if (old) take(old);
    list.push(record);
    list.sort(([a], [b]) => a - b);
    plan(record);
    if (kind.at && !record[2]) keeper.withdrawn(type, id);
    return DONE;
  }

  function remove(type: number, id: unknown) {
    const record = find(type, id);
    if (!record) return NO_SUCH_RECORD;
    take(record);
    if (type === ACTIONS) lists[type]!.forEach((row, i) => (row[0] = i + 1));
    keeper.withdrawn(type, record[0]);
    return DONE;
  }

  function change(heard: Heard, type: number, id: unknown, act: () => number) {
    const before = lists[type]!.length;
    const code = refusal ?? act();
    refusal = undefined;
    keeper.answer({ method: heard['method'], param: [type, id ?? 0, code] });
    if (lists[type]!.length !== before) keeper.counted?.();
  }

  /** Timers and loop timers are read and deleted by methods of their own. */
  const shelf = (word: 'Ai' | 'Time'): Record<string, Reaction> => {
    const holds = (type: unknown): type is number =>
      typeof type === 'number' && type in kinds && type >= TIMERS === (word === 'Time');
    return {
      [`r${word}List`](heard) {
        const [type] = listOf(heard['param']);
        if (holds(type)) keeper.answer([[type, lists[type]!.length, keeper.unit()], ...lists[type]!]);
      },
      [`d${word}List`](heard) {
        const [type, id] = listOf(heard['param']);
        if (holds(type)) change(heard, type, id, () => remove(type, id));
      },
    };
  };

  const hears: Record<string, Reaction> = {
    ...shelf('Ai'),
    ...shelf('Time'),
    rAiTotal: () => keeper.answer({ method: 'rAiTotal', param: counts() }),
  };
  kinds.forEach((kind, type) => {
    hears[kind.write] = heard => {
      const slots = listOf(heard['param']);
      change(heard, type, slots[0], () => write(type, slots));
    };
  });

  for (const record of records?.(Math.floor(clock.now() / 1000)) ?? [])
    if (write(record[1], record) !== DONE) throw new Error(`This is no program: ${JSON.stringify(record)}`);

  return {
    hears,
    find,
    counts,
    actions: lists[ACTIONS]!,
    controls: { refuseProgram: (code: number) => void (refusal = code) },
  };
}
