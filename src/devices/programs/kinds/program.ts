/** A stored program as a record with names, read from and written to its slots by its kind's list of them. */
import { compareStructural } from 'mobx';

import { DateUtils } from '../../../shell/dates';
import { globals } from '../../../shell/globals';
import { asOptionalText } from '../../../shell/backEnd/records';
import { numberOf } from '../../kit/readings/numberOf';
import type { AiListType } from '../../kit/readings/counts';
import { itemAt } from '../../kit/readings/readings';
import type { DeviceFamily } from '../deviceFamily';

/** Unix seconds, of which the local time of day counts. */
const timeSlots = ['executionTime', 'stopTime'] as const;
export type TimeSlot = (typeof timeSlots)[number];

export type NumberSlot =
  | TimeSlot
  | ('loopCount' | 'loopInterval')
  | ('startIndex' | 'endIndex')
  | ('scanType' | 'startScan' | 'endScan' | 'scanStep' | 'scanTime' | 'scanValue')
  | ('warningVal' | 'warningSwitch')
  // On a regulator the last two are its start and its end value.
  | ('editFlag' | 'voltage' | 'current')
  | ('action' | 'startAction' | 'startTime' | 'endAction' | 'endTime');
export type Slot = NumberSlot | 'customName' | 'curveList';

export type Segment = readonly [periodSeconds: number, change: number, durationSeconds: number];

/** It has the slots of its kind, but for those in which the device holds no number. */
export interface Program extends Partial<Record<NumberSlot, number>> {
  id: number;
  status: number;
  weekMask: number;
  executionTime: number;
  customName?: string;
  curveList?: readonly Segment[];
  /** The row as it came. */
  origin: readonly unknown[];
}

/** What a kind says about its rows. */
export interface RowFormat {
  family: DeviceFamily;
  type: AiListType;
  /** In their order, behind the four that all kinds have. */
  slots: readonly Slot[];
  defaultValues(id: number): Partial<Program>;
  /** The switch moves the start to today and cuts these to whole numbers. Without them it changes nothing but itself. */
  truncatedOnSwitch?: readonly Slot[];
}

/** Number, list type, switch and weekdays stand before the slots of every kind. */
const commonSlotCount = 4;
/** Behind those, of all that name themselves and run more than once. */
export const loopedSlots = ['customName', 'executionTime', 'loopCount', 'loopInterval'] as const;
/** What means something only beside each other: one phone's start and another's end make a range that nobody has chosen. */
const slotGroups: readonly (readonly (keyof Program)[])[] = [
  ['executionTime', 'stopTime', 'action'],
  ['scanType', 'startScan', 'endScan', 'scanStep', 'scanTime', 'scanValue', 'curveList'],
  ['warningVal', 'warningSwitch'],
  ['startIndex', 'endIndex'],
  ['editFlag', 'voltage', 'current'],
  ['startAction', 'startTime', 'endAction', 'endTime'],
];
/** What was changed since it stood so, with what is inseparable from that. */
export function changedValues(program: Program, before: Partial<Program>): Partial<Program> {
  const names = Object.keys(program) as (keyof Program)[];
  const changed = names.filter(name => !compareStructural(program[name], before[name]));
  const groups = changed.map(name => slotGroups.find(set => set.includes(name)) ?? [name]);
  return Object.fromEntries(groups.flat().map(name => [name, program[name]]));
}
const isTimeSlot = (slot: Slot): slot is TimeSlot => timeSlots.some(time => time === slot);

function parseSegments(list: unknown): Segment[] | undefined {
  if (!Array.isArray(list)) return undefined;
  const segments = list.map((row): Segment => [
    numberOf(itemAt(row, 0)),
    numberOf(itemAt(row, 1)),
    numberOf(itemAt(row, 2)),
  ]);
  return segments.every(([, change]) => Number.isFinite(change)) ? segments : undefined;
}

/** A row that lacks slots, its number, a time or its segments is no program. */
export function parseProgram({ slots }: RowFormat, row: unknown): Program | undefined {
  const id = numberOf(itemAt(row, 0));
  if (!Array.isArray(row) || row.length < commonSlotCount + slots.length || !Number.isFinite(id)) return undefined;
  const program: Program = {
    id,
    status: numberOf(row[2]),
    weekMask: numberOf(row[3]) & 0x7f,
    executionTime: 0,
    origin: row,
  };
  for (const [n, slot] of slots.entries()) {
    const value = itemAt(row, commonSlotCount + n);
    const number = numberOf(value);
    if (slot === 'customName') program.customName = asOptionalText(value) ?? '';
    else if (slot === 'curveList') {
      program.curveList = parseSegments(value);
      if (!program.curveList) return undefined;
    } else if (isTimeSlot(slot) && Number.isNaN(new Date(number * 1000).getTime())) return undefined;
    else if (Number.isFinite(number)) program[slot] = number;
  }
  return program;
}

/** Behind those in use, or in a gap that a deleted program has left. */
export function findFreeId(usedIds: ReadonlySet<number>): number {
  let id = usedIds.size + 1;
  if (usedIds.has(id)) for (id = 1; usedIds.has(id);) id++;
  return id;
}

export const createProgram = (kind: RowFormat, id: number): Program => ({
  id,
  status: 1,
  weekMask: 0,
  executionTime: globals.startedAt,
  origin: [],
  ...kind.defaultValues(id),
});

/** What Save writes: always switched on. */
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

/** What a card's switch writes. */
export function buildSwitchedRow(
  { type, slots, truncatedOnSwitch }: RowFormat,
  program: Program,
  status: 0 | 1,
): unknown[] {
  const { id, weekMask, executionTime, origin } = program;
  if (!truncatedOnSwitch) return origin.map((value, n) => (n === 2 ? status : value));
  const values = slots.map((slot, n) => {
    if (slot === 'executionTime') return DateUtils.convertToToday(executionTime);
    const value = program[slot];
    return typeof value === 'number' && truncatedOnSwitch.includes(slot)
      ? Math.trunc(value)
      : origin[commonSlotCount + n];
  });
  return [id, type, status, weekMask, ...values];
}
