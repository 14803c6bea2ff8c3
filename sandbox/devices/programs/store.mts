/**
 * The programs that are stored on a device, with a list for each type. Enabled programs start automatically at their
 * start time.
 */
import type { Clock } from '../../clock.mts';
import type { CommandHandler } from '../device.mts';
import type { Message } from '../parts/parseMessage.mts';
import { toArray } from '../parts/ranges.mts';
import {
  ACTIONS,
  getSecondOfDay,
  isValidRecord,
  recordPositions,
  type ProgramKind,
  type StoredProgram,
} from './kinds.mts';

/** The result codes for commands that write or delete a program. */
const [DONE, NO_SUCH_RECORD, FULL, MALFORMED] = [0, 1, 2, 3];
/** One bit for each weekday. */
const ALL_DAYS = 0x7f;

/** The programs that a device has from the beginning. */
export interface StoredPrograms {
  /** `now` is the time of the sandbox clock in Unix seconds. */
  records?: (now: number) => StoredProgram[];
  /** The program that is already running when the sandbox starts. */
  running?: [type: number, id: number];
}

interface StoreListeners {
  reply(report: object): void;
  getUnit(): string;
  /** Runs at the start time of an enabled program. */
  onDue(record: StoredProgram): void;
  /** Runs when a program was deleted or disabled. */
  onDeletedOrDisabled(type: number, id: number): void;
  /** Runs when the number of stored programs has changed. */
  onCountChanged?(): void;
}

/**
 * Returns the program's next start time in epoch milliseconds. Only the time of day of `time` counts. If `weekdays` is
 * 0, the program can start on any day.
 */
function findNextStartTime(now: number, time: number, weekdays: number) {
  const today = new Date(now);
  for (let daysAhead = 0; ; daysAhead++) {
    const day = today.getDate() + daysAhead;
    const start = new Date(today.getFullYear(), today.getMonth(), day, 0, 0, getSecondOfDay(time));
    const isPossibleDay = !weekdays || weekdays & (1 << start.getDay());
    if (isPossibleDay && start.getTime() > now) return start.getTime();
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
  let nextErrorCode: number | undefined;

  const findRecord = (type: unknown, id: unknown) => lists[type as number]?.find(record => record[0] === id);
  /** For each type: the number of stored programs, and the highest possible number. */
  const getCounts = () => kinds.map(({ maxCount }, type) => [lists[type]!.length, maxCount]);

  /**
   * Schedules the next start of an enabled program. Does nothing for a disabled program, or a row of the action table.
   */
  function scheduleStart(record: StoredProgram) {
    const [, type] = record;
    const { positions } = kinds[type]!;
    if (!positions || !record[recordPositions.enabled]) return;
    const weekdays = Number(record[recordPositions.weekdays]) & ALL_DAYS;
    const startTime = findNextStartTime(clock.now(), Number(record[positions.time]), weekdays);
    const cancel = clock.runAt(startTime, () => {
      // A program without weekdays only starts once.
      if (weekdays) scheduleStart(record);
      else record[recordPositions.enabled] = 0;
      listeners.onDue(record);
    });
    cancelByRecord.set(record, cancel);
  }

  function removeRecord(record: StoredProgram) {
    const cancelStart = cancelByRecord.get(record);
    cancelStart?.();
    cancelByRecord.delete(record);
    const [, type] = record;
    const list = lists[type]!;
    list.splice(list.indexOf(record), 1);
  }

  /** Adds a program, or replaces the one that has the same type and id. Returns a result code. */
  function writeRecord(type: number, fields: unknown[]) {
    const kind = kinds[type]!;
    const list = lists[type]!;
    const record = fields as StoredProgram;
    const [id, recordType] = record;
    const isIdValid = Number.isInteger(id) && id >= 1;
    if (!isValidRecord(kind, record) || recordType !== type || !isIdValid) return MALFORMED;
    const oldRecord = findRecord(type, id);
    if (!oldRecord && list.length >= kind.maxCount) return FULL;
    // In the action table, the number of a row is its position. So the numbers can't have gaps.
    if (type === ACTIONS && id > list.length + 1) return NO_SUCH_RECORD;
    if (oldRecord) removeRecord(oldRecord);
    list.push(record);
    list.sort(([a], [b]) => a - b);
    scheduleStart(record);
    const isDisabled = kind.positions && !record[recordPositions.enabled];
    if (isDisabled) listeners.onDeletedOrDisabled(type, id);
    return DONE;
  }

  /** Deletes a program. Returns a result code. */
  function deleteRecord(type: number, id: unknown) {
    const record = findRecord(type, id);
    if (!record) return NO_SUCH_RECORD;
    const [recordId] = record;
    removeRecord(record);
    // The number of a row in the action table is its position, so the later rows get new numbers.
    if (type === ACTIONS) lists[type]!.forEach((row, i) => (row[0] = i + 1));
    listeners.onDeletedOrDisabled(type, recordId);
    return DONE;
  }

  /**
   * Runs the callback, which changes the list of programs and returns a result code. Then replies with this code. If a
   * test has requested an error, replies with the error code instead, and doesn't run the callback.
   */
  function changeListAndReply(message: Message, type: number, id: unknown, callback: () => number) {
    const oldCount = lists[type]!.length;
    const code = nextErrorCode ?? callback();
    nextErrorCode = undefined;
    listeners.reply({ method: message['method'], param: [type, id ?? 0, code] });
    const hasCountChanged = lists[type]!.length !== oldCount;
    if (hasCountChanged) listeners.onCountChanged?.();
  }

  /**
   * Creates the handlers of the commands that read and delete programs. The method of such a command contains "Time"
   * for timers and loop timers, and "Ai" for all other programs.
   */
  const createListHandlers = (methodPart: 'Ai' | 'Time'): Record<string, CommandHandler> => {
    /** Returns whether the commands with this `methodPart` read and delete programs of this type. */
    const isListedType = (type: unknown): type is number => {
      if (typeof type !== 'number' || !(type in kinds)) return false;
      const isTimerOrLoop = kinds[type]!.writeMethod.startsWith('wTime');
      return isTimerOrLoop === (methodPart === 'Time');
    };
    return {
      [`r${methodPart}List`](message) {
        const [type] = toArray(message['param']);
        if (!isListedType(type)) return;
        const list = lists[type]!;
        listeners.reply([[type, list.length, listeners.getUnit()], ...list]);
      },
      [`d${methodPart}List`](message) {
        const [type, id] = toArray(message['param']);
        if (isListedType(type)) changeListAndReply(message, type, id, () => deleteRecord(type, id));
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
      const fields = toArray(message['param']);
      changeListAndReply(message, type, fields[0], () => writeRecord(type, fields));
    };
  });

  for (const record of records?.(Math.floor(clock.now() / 1000)) ?? [])
    if (writeRecord(record[1], record) !== DONE) throw new Error(`This is no program: ${JSON.stringify(record)}`);

  return {
    handlers,
    findRecord,
    getCounts,
    actions: lists[ACTIONS]!,
    controls: {
      /** The next command that writes or deletes a program fails with this code. */
      refuseProgram(code: number) {
        nextErrorCode = code;
      },
    },
  };
}
