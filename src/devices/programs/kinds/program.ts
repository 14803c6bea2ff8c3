/** Converts the rows in which a device stores its programs into objects with named fields, and back. */
import { compareStructural } from 'mobx';

import { DateUtils } from '../../../shell/dates';
import { globals } from '../../../shell/globals';
import { asOptionalText } from '../../../shell/backEnd/records';
import { parseNumber } from '../../kit/readings/parseNumber';
import type { AiListType } from '../../kit/readings/entryCounts';
import { itemAt } from '../../kit/readings/readings';
import type { DeviceFamily } from '../deviceFamily';

/** In Unix seconds. Only the local time of day matters, not the date. */
const timeSlots = ['executionTime', 'stopTime'] as const;
export type TimeSlot = (typeof timeSlots)[number];

export type NumberSlot =
  | TimeSlot
  | ('loopCount' | 'loopInterval')
  | ('startIndex' | 'endIndex')
  | ('scanType' | 'startScan' | 'endScan' | 'scanStep' | 'scanTime' | 'scanValue')
  | ('warningVal' | 'warningSwitch')
  // `editFlag` is 1 if an interval sets the two values after it. For a regulator, these are the start and end value.
  | ('editFlag' | 'voltage' | 'current')
  | ('action' | 'startAction' | 'startTime' | 'endAction' | 'endTime');
export type Slot = NumberSlot | 'customName' | 'curveList';

/** Changes the set point by `change` after each period. */
export type Segment = readonly [periodSeconds: number, change: number, durationSeconds: number];

/** Has the slots of its kind. A number is missing if the device has sent something else. */
export interface Program extends Partial<Record<NumberSlot, number>> {
  id: number;
  /** 1 if the program is switched on, otherwise 0. */
  status: number;
  /** One bit for each weekday, starting with Sunday. 0 means that the program runs only once. */
  weekMask: number;
  executionTime: number;
  customName?: string;
  curveList?: readonly Segment[];
  /** The row from the device. Empty for a new program. */
  origin: readonly unknown[];
}

/** The format of the rows of one kind of program. */
export interface RowFormat {
  family: DeviceFamily;
  type: AiListType;
  /** In the order of the row, after the four slots that all kinds have. */
  slots: readonly Slot[];
  createDefaultValues(id: number): Partial<Program>;
  /**
   * The numbers that lose their decimals when the user taps the switch on the card. The switch then also moves the start time
   * to today. Without this list, it changes only the status.
   */
  truncatedOnSwitch?: readonly Slot[];
}

/** Every row starts with the id, the list type, the status and the weekdays. */
const commonSlotCount = 4;
/** The slots after these in all kinds that have a name and repeat after a pause. */
export const loopedSlots = ['customName', 'executionTime', 'loopCount', 'loopInterval'] as const;
/**
 * Slots that only make sense together. If two phones edit the same program, the start of a range must not come from one phone
 * and the end from the other.
 */
const slotGroups: readonly (readonly (keyof Program)[])[] = [
  ['executionTime', 'stopTime', 'action'],
  ['scanType', 'startScan', 'endScan', 'scanStep', 'scanTime', 'scanValue', 'curveList'],
  ['warningVal', 'warningSwitch'],
  ['startIndex', 'endIndex'],
  ['editFlag', 'voltage', 'current'],
  ['startAction', 'startTime', 'endAction', 'endTime'],
];
/** Returns the values that differ from `before`, and the other values of their `slotGroups`. */
export function getChangedValues(program: Program, before: Partial<Program>): Partial<Program> {
  const names = Object.keys(program) as (keyof Program)[];
  const changedNames = names.filter(name => !compareStructural(program[name], before[name]));
  const returnedNames = changedNames.flatMap(name => slotGroups.find(group => group.includes(name)) ?? [name]);
  return Object.fromEntries(returnedNames.map(name => [name, program[name]]));
}
const isTimeSlot = (slot: Slot): slot is TimeSlot => timeSlots.some(time => time === slot);
const isValidTime = (seconds: number): boolean => !Number.isNaN(new Date(seconds * 1000).getTime());

function parseSegments(list: unknown): Segment[] | undefined {
  if (!Array.isArray(list)) return undefined;
  const segments = list.map((row): Segment => [
    parseNumber(itemAt(row, 0)),
    parseNumber(itemAt(row, 1)),
    parseNumber(itemAt(row, 2)),
  ]);
  return segments.every(([, change]) => Number.isFinite(change)) ? segments : undefined;
}

/** Returns `undefined` if the row is too short, or if its id, a time or its segments are invalid. */
export function parseProgram({ slots }: RowFormat, row: unknown): Program | undefined {
  const id = parseNumber(itemAt(row, 0));
  if (!Array.isArray(row) || row.length < commonSlotCount + slots.length || !Number.isFinite(id)) return undefined;
  const program: Program = {
    id,
    status: parseNumber(row[2]),
    weekMask: parseNumber(row[3]) & 0x7f,
    executionTime: 0,
    origin: row,
  };
  for (const [n, slot] of slots.entries()) {
    const value = itemAt(row, commonSlotCount + n);
    const number = parseNumber(value);
    if (slot === 'customName') program.customName = asOptionalText(value) ?? '';
    else if (slot === 'curveList') {
      program.curveList = parseSegments(value);
      if (!program.curveList) return undefined;
    } else if (isTimeSlot(slot) && !isValidTime(number)) return undefined;
    else if (Number.isFinite(number)) program[slot] = number;
  }
  return program;
}

/** Returns the id after the existing ones. If deleted programs have left gaps, it may return an id from a gap. */
export function findFreeId(usedIds: ReadonlySet<number>): number {
  const nextId = usedIds.size + 1;
  if (!usedIds.has(nextId)) return nextId;
  let id = 1;
  while (usedIds.has(id)) id++;
  return id;
}

export const createProgram = (kind: RowFormat, id: number): Program => ({
  id,
  status: 1,
  weekMask: 0,
  executionTime: globals.startedAt,
  origin: [],
  ...kind.createDefaultValues(id),
});

/** The row that the editor writes. Saving a program also switches it on. */
export const buildRow = ({ type, slots, family }: RowFormat, program: Program): unknown[] => [
  program.id,
  type,
  1,
  program.weekMask,
  ...slots.map(slot => {
    if (!isTimeSlot(slot)) return program[slot] ?? 0;
    const time = program[slot] ?? 0;
    return family.movesTimesToToday ? DateUtils.convertToToday(time) : Math.trunc(time);
  }),
];

/** The row that the switch on a card writes. */
export function buildRowWithStatus(
  { type, slots, truncatedOnSwitch }: RowFormat,
  program: Program,
  status: 0 | 1,
): unknown[] {
  const { id, weekMask, executionTime, origin } = program;
  if (!truncatedOnSwitch) return origin.map((value, n) => (n === 2 ? status : value));
  const values = slots.map((slot, n) => {
    if (slot === 'executionTime') return DateUtils.convertToToday(executionTime);
    const value = program[slot];
    if (typeof value === 'number' && truncatedOnSwitch.includes(slot)) return Math.trunc(value);
    return origin[commonSlotCount + n];
  });
  return [id, type, status, weekMask, ...values];
}
