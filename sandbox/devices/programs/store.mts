/** The numbered lists of programs that a device keeps, and the moments at which their records fall due. */
import type { Clock } from '../../clock.mts';
import type { CommandHandler } from '../device.mts';
import type { Message } from '../parts/parseMessage.mts';
import { ACTIONS, isValidRecord, secondOfDay, TIMERS, type ProgramKind, type StoredProgram } from './kinds.mts';

const [DONE, NO_SUCH_RECORD, FULL, MALFORMED] = [0, 1, 2, 3];

/** What a device holds from the start. */
export interface StoredPrograms {
  /** Given the desk's time in Unix seconds. */
  records?: (now: number) => StoredProgram[];
  /** List type and number of the one that runs. */
  running?: [type: number, id: number];
}

interface StoreListeners {
  reply(report: object): void;
  getUnit(): string;
  /** An enabled record's time has come. */
  onDue(record: StoredProgram): void;
  /** The record was deleted or switched off. */
  onWithdrawn(type: number, id: number): void;
  /** A list has become longer or shorter. */
  onCountChanged?(): void;
}

export const toList = (param: unknown) => (Array.isArray(param) ? (param as unknown[]) : []);

/** The first moment after `now` with this local time of day, on one of these weekdays; no weekday is any. */
function findNextStart(now: number, time: number, weekdays: number) {
  const today = new Date(now);
  for (let ahead = 0; ; ahead++) {
    const start = new Date(today.getFullYear(), today.getMonth(), today.getDate() + ahead, 0, 0, secondOfDay(time));
    if (start.getTime() > now && (!weekdays || weekdays & (1 << start.getDay()))) return start.getTime();
  }
}

export function createProgramStore(
  clock: Clock,
  kinds: ProgramKind[],
  listeners: StoreListeners,
  { records }: StoredPrograms,
) {
  const lists = kinds.map((): StoredProgram[] => []);
  const cancelByRecord = new Map<StoredProgram, () => void>();
  let nextRefusal: number | undefined;

  const find = (type: unknown, id: unknown) => lists[type as number]?.find(record => record[0] === id);
  const getCounts = () => kinds.map(({ maxCount }, type) => [lists[type]!.length, maxCount]);

  function schedule(record: StoredProgram) {
    const { positions } = kinds[record[1]]!;
    if (!positions || !record[2]) return;
    const weekdays = Number(record[3]) & 0x7f;
    const cancel = clock.runAt(findNextStart(clock.now(), Number(record[positions.time]), weekdays), () => {
      if (weekdays) schedule(record);
      else record[2] = 0;
      listeners.onDue(record);
    });
    cancelByRecord.set(record, cancel);
  }

  function removeRecord(record: StoredProgram) {
    cancelByRecord.get(record)?.();
    cancelByRecord.delete(record);
    const list = lists[record[1]]!;
    list.splice(list.indexOf(record), 1);
  }

  function writeRecord(type: number, slots: unknown[]) {
    const [kind, list, record] = [kinds[type]!, lists[type]!, slots as StoredProgram];
    const [id] = record;
    if (!isValidRecord(kind, record) || record[1] !== type || !Number.isInteger(id) || id < 1) return MALFORMED;
    const oldRecord = find(type, id);
    if (!oldRecord && list.length >= kind.maxCount) return FULL;
    // An action row's number is its position, so the table can have no gap.
    if (type === ACTIONS && id > list.length + 1) return NO_SUCH_RECORD;
    if (oldRecord) removeRecord(oldRecord);
    list.push(record);
    list.sort(([a], [b]) => a - b);
    schedule(record);
    if (kind.positions && !record[2]) listeners.onWithdrawn(type, id);
    return DONE;
  }

  function deleteRecord(type: number, id: unknown) {
    const record = find(type, id);
    if (!record) return NO_SUCH_RECORD;
    removeRecord(record);
    if (type === ACTIONS) lists[type]!.forEach((row, i) => (row[0] = i + 1));
    listeners.onWithdrawn(type, record[0]);
    return DONE;
  }

  function applyChange(message: Message, type: number, id: unknown, callback: () => number) {
    const before = lists[type]!.length;
    const code = nextRefusal ?? callback();
    nextRefusal = undefined;
    listeners.reply({ method: message['method'], param: [type, id ?? 0, code] });
    if (lists[type]!.length !== before) listeners.onCountChanged?.();
  }

  /** Timers and loop timers are read and deleted by methods of their own. */
  const createListHandlers = (methodPart: 'Ai' | 'Time'): Record<string, CommandHandler> => {
    const isInList = (type: unknown): type is number =>
      typeof type === 'number' && type in kinds && type >= TIMERS === (methodPart === 'Time');
    return {
      [`r${methodPart}List`](message) {
        const [type] = toList(message['param']);
        if (isInList(type)) listeners.reply([[type, lists[type]!.length, listeners.getUnit()], ...lists[type]!]);
      },
      [`d${methodPart}List`](message) {
        const [type, id] = toList(message['param']);
        if (isInList(type)) applyChange(message, type, id, () => deleteRecord(type, id));
      },
    };
  };

  const handlers: Record<string, CommandHandler> = {
    ...createListHandlers('Ai'),
    ...createListHandlers('Time'),
    rAiTotal: () => listeners.reply({ method: 'rAiTotal', param: getCounts() }),
  };
  kinds.forEach((kind, type) => {
    handlers[kind.writeMethod] = message => {
      const slots = toList(message['param']);
      applyChange(message, type, slots[0], () => writeRecord(type, slots));
    };
  });

  for (const record of records?.(Math.floor(clock.now() / 1000)) ?? [])
    if (writeRecord(record[1], record) !== DONE) throw new Error(`This is no program: ${JSON.stringify(record)}`);

  return {
    handlers,
    find,
    getCounts,
    actions: lists[ACTIONS]!,
    controls: { refuseProgram: (code: number) => void (nextRefusal = code) },
  };
}
