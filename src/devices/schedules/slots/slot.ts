/** Parses the slots of the schedule that a device stores, and formats the messages that query and change them. */
import { DateUtils } from '../../../shell/dates';
import type { Report } from '../../../shell/links/report';
import { parseNumber } from '../../kit/readings/parseNumber';
import { equalsCode, itemAt } from '../../kit/readings/readings';
import { statusPositions } from '../../kit/readings/statusPositions';

/** Route parameters of the lists and the editors. */
export interface ScheduleParams {
  macAddress: string;
  /**
   * Whether the two control values of a slot are thresholds for start and stop, which also determine the mode.
   * Otherwise, they are a set point and a hysteresis.
   */
  isNewVersion: boolean;
  /** Whether the device is a high-temperature model. Its messages contain whole units instead of tenths. */
  isGaoWen: boolean;
  /** "C" or "F". */
  unit: string;
  /** Whether the firmware supports schedules. */
  isCurrentVersion: boolean;
}

/** The positions of the values in the array that the device sends for a slot. Position 0 contains the slot's id. */
const slotPositions = { start: 1, mode: 2, first: 3, second: 4, weekMask: 5, enabled: 6, end: 7 } as const;

/** A slot of a schedule: the time at which the device starts to use two new control values. */
export interface TempReserveSlot {
  /** The array that the device sent. To change a slot, the app sends a copy with some new values. */
  orgin: readonly unknown[];
  /** When the device starts to use the control values, in Unix milliseconds. */
  start: number;
  /** When the slot ends, in Unix milliseconds. Only the slots of cold stores have an end. */
  end: number | undefined;
  /** 0: heating, or rising level. 1: cooling, or falling level. */
  mode: number;
  /** The two control values, as the device sent them. `isNewVersion` and `isGaoWen` determine their meaning. */
  first: number;
  second: number;
  /** Bit 0 is Sunday. 0 means that the slot runs only once. */
  weekMask: number;
  enabled: boolean;
}

/** The limit for valid times, in Unix seconds. */
const maxSeconds = 2 ** 36;

/** Parses the array that a device sends for a slot. Returns `undefined` if it is invalid. */
function parseSlot(row: unknown): TempReserveSlot | undefined {
  if (!Array.isArray(row)) return undefined;
  const orgin = row as unknown[];
  const readNumber = (position: number) => parseNumber(orgin[position]);
  const readTime = (position: number) =>
    Math.abs(readNumber(position)) < maxSeconds ? readNumber(position) * 1000 : undefined;
  const id = readNumber(0);
  const start = readTime(slotPositions.start);
  const mode = readNumber(slotPositions.mode);
  const first = readNumber(slotPositions.first);
  const second = readNumber(slotPositions.second);
  const weekMask = readNumber(slotPositions.weekMask);
  const isWeekMaskValid = Number.isInteger(weekMask) && weekMask >= 0;
  const areNumbersValid = [id, mode, first, second].every(value => Number.isSafeInteger(Math.trunc(value)));
  if (start === undefined || !isWeekMaskValid || !areNumbersValid) return undefined;
  return {
    orgin,
    start,
    end: readTime(slotPositions.end),
    mode,
    first,
    second,
    weekMask,
    enabled: equalsCode(orgin[slotPositions.enabled], 1),
  };
}

/** Leaves out invalid slots. */
export const parseSlots = (alarm: unknown[]): TempReserveSlot[] =>
  alarm.map(row => parseSlot(row)).filter(slot => slot !== undefined);

/** Formats the time of a slot. If the slot is repeated, the text has no date. */
export function formatSlotTime(ms: number | undefined, weekMask: number): string {
  if (ms === undefined) return '--';
  const isRepeated = weekMask !== 0;
  return DateUtils.formatDate(new Date(ms), isRepeated ? 'hh:mm' : 'yyyy-MM-dd hh:mm');
}

/**
 * Converts a slot to a text. If a slot that was sent and one that the device lists have the same text, the device has
 * stored the change. The text leaves out what the device may change: it may store other seconds, or 255 instead of 127
 * for all weekdays, and it disables a slot that runs only once when its time has come. With `isNewVersion`, the text
 * also leaves out the mode, because the device may store another one than was sent.
 */
export function toComparableText(row: unknown, isNewVersion?: boolean): string {
  const slot = parseSlot(row);
  if (!slot) return '';
  const { orgin, start, end, mode, first, second, weekMask, enabled } = slot;
  const id = orgin[0];
  const runsOnce = weekMask === 0;
  const isDue = runsOnce && start < Date.now() + 60_000;
  const weekdays = weekMask & 127;
  const times = [formatSlotTime(start, weekMask), formatSlotTime(end, weekMask)];
  return [id, enabled || isDue, ...times, weekdays, isNewVersion ? '' : mode, first, second].join();
}

export type SlotChanges = Partial<Record<keyof typeof slotPositions, number>>;

/** Returns a copy of the slot's array with some new values. */
export function createChangedSlot({ orgin }: TempReserveSlot, changes: SlotChanges): unknown[] {
  const slot = [...orgin];
  for (const [name, value] of Object.entries(changes)) slot[slotPositions[name as keyof SlotChanges]] = value;
  return slot;
}

export const getScheduleTopics = (macAddress = '') => ({
  toDevice: `ServerProducerToClient${macAddress}`,
  fromDevice: `ClientProducerToServer${macAddress}`,
});

/** Returns the unit in a thermostat's status. `undefined` for other reports and other devices. */
export function parseReportedUnit({ param }: Report): 'C' | 'F' | undefined {
  const unit = itemAt(param, statusPositions.thermostat.unit);
  return unit === 'C' || unit === 'F' ? unit : undefined;
}

/**
 * "findtemp" queries the list of slots, and "addtemp" changes a slot. The device replies to both with the list of all
 * its slots, and sends no other confirmation.
 */
export const messages = {
  findtemp: () => `{"method":"findtemp", "time":${DateUtils.getTimeStamp()}}`,
  /** The editor's query has one more space. */
  findtempFromEditor: () => `{"method": "findtemp", "time":${DateUtils.getTimeStamp()}}`,
  addtemp: (slot: unknown[]) =>
    `{"method":"addtemp","alarm":${JSON.stringify(slot)},"time":${DateUtils.getTimeStamp()}}`,
};
