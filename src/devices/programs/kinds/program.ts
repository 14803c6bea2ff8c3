/** Converts the rows in which a device stores its programs into objects with named fields, and back. */
import { compareStructural } from 'mobx';

import { DateUtils } from '../../../shell/dates';
import { asOptionalText } from '../../../shell/backEnd/records';
import { parseNumber } from '../../kit/readings/parseNumber';
import type { AiListType } from '../../kit/readings/entryCounts';
import { itemAt } from '../../kit/readings/readings';
import type { DeviceFamily } from '../deviceFamily';

/** The fields that contain a time in Unix seconds. Only the local time of day matters, not the date. */
const timeFieldNames = ['executionTime', 'stopTime'] as const;
export type TimeFieldName = (typeof timeFieldNames)[number];

export type NumberFieldName =
  | TimeFieldName
  | ('loopCount' | 'loopInterval')
  | ('startIndex' | 'endIndex')
  // In a curve, `startScan` is the set point and `endScan` the hysteresis.
  | ('scanType' | 'startScan' | 'endScan' | 'scanStep' | 'scanTime' | 'scanValue')
  | ('warningVal' | 'warningSwitch')
  // `editFlag` is 1 if an interval sets the next two values. For a regulator, these aren't a voltage and a current, but
  // the values at which its output starts and stops.
  | ('editFlag' | 'voltage' | 'current')
  | ('action' | 'startAction' | 'startTime' | 'endAction' | 'endTime');
export type FieldName = NumberFieldName | 'customName' | 'curveList';

/** Changes the set point by `change` after each period. */
export type Segment = readonly [periodSeconds: number, change: number, durationSeconds: number];

/** Which fields a program has depends on its kind. A number is missing if the device has sent something else. */
export interface Program extends Partial<Record<NumberFieldName, number>> {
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
  /** The fields of a row, in this order, after the four that all kinds have. */
  fieldNames: readonly FieldName[];
  createDefaultValues(id: number): Partial<Program>;
  /**
   * The numbers whose decimals are dropped when the user taps the switch on the card. The tap then also moves the start
   * time to today. Without this list, it changes only the status.
   */
  truncatedOnSwitch?: readonly FieldName[];
}

/** The positions of the values with which every row starts. The fields in `fieldNames` follow. */
export const rowPositions = { id: 0, listType: 1, status: 2, weekMask: 3 } as const;
const firstFieldPosition = 4;
/** The positions in the first row of a list from the device. Its other rows are the entries. */
export const headerPositions = { listType: 0, unit: 2 } as const;
/** The fields that come next in the rows of sequences, scans and curves. */
export const loopedFieldNames = ['customName', 'executionTime', 'loopCount', 'loopInterval'] as const;
/**
 * Fields that only make sense together. If two phones edit the same program, the start of a range must not come from
 * one phone and the end from the other.
 */
const fieldGroups: readonly (readonly (keyof Program)[])[] = [
  ['executionTime', 'stopTime', 'action'],
  ['scanType', 'startScan', 'endScan', 'scanStep', 'scanTime', 'scanValue', 'curveList'],
  ['warningVal', 'warningSwitch'],
  ['startIndex', 'endIndex'],
  ['editFlag', 'voltage', 'current'],
  ['startAction', 'startTime', 'endAction', 'endTime'],
];
/** Returns the values that differ from `before`, and all other values in the same `fieldGroups`. */
export function getChangedValues(program: Program, before: Partial<Program>): Partial<Program> {
  const names = Object.keys(program) as (keyof Program)[];
  const changedNames = names.filter(name => !compareStructural(program[name], before[name]));
  const returnedNames = changedNames.flatMap(name => fieldGroups.find(group => group.includes(name)) ?? [name]);
  return Object.fromEntries(returnedNames.map(name => [name, program[name]]));
}
const isTimeField = (fieldName: FieldName): fieldName is TimeFieldName =>
  timeFieldNames.some(time => time === fieldName);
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
export function parseProgram({ fieldNames }: RowFormat, row: unknown): Program | undefined {
  const id = parseNumber(itemAt(row, rowPositions.id));
  if (!Array.isArray(row) || !Number.isFinite(id)) return undefined;
  if (row.length < firstFieldPosition + fieldNames.length) return undefined;
  const program: Program = {
    id,
    status: parseNumber(row[rowPositions.status]),
    weekMask: parseWeekMask(row),
    executionTime: 0,
    origin: row,
  };
  for (const [n, fieldName] of fieldNames.entries()) {
    const value = itemAt(row, firstFieldPosition + n);
    const number = parseNumber(value);
    if (fieldName === 'customName') program.customName = asOptionalText(value) ?? '';
    else if (fieldName === 'curveList') {
      program.curveList = parseSegments(value);
      if (!program.curveList) return undefined;
    } else if (isTimeField(fieldName) && !isValidTime(number)) return undefined;
    else if (Number.isFinite(number)) program[fieldName] = number;
  }
  return program;
}

/** Returns an unused id for a new program. If the existing ids have no gaps, this is the next number. */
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
  executionTime: DateUtils.getTimeStamp(),
  origin: [],
  ...kind.createDefaultValues(id),
});

const parseWeekMask = (row: unknown): number => parseNumber(itemAt(row, rowPositions.weekMask)) & 0x7f;

/** Builds the row that the editor writes. Saving switches a program on, unless it repeats and was switched off. */
export function buildRow({ type, fieldNames, family }: RowFormat, program: Program): unknown[] {
  const { id, status, weekMask, origin } = program;
  // The device switches a program off after its only run. If a program repeats, only the user can have switched it off.
  const isRepeating = weekMask !== 0 && parseWeekMask(origin) !== 0;
  const staysOff = status === 0 && isRepeating;
  const values = fieldNames.map(fieldName => {
    if (!isTimeField(fieldName)) return program[fieldName] ?? 0;
    const time = program[fieldName] ?? 0;
    return family.movesTimesToToday ? DateUtils.convertToToday(time) : Math.trunc(time);
  });
  return [id, type, staysOff ? 0 : 1, weekMask, ...values];
}

/** Builds the row that is written when the user taps the switch on a program's card. */
export function buildRowWithStatus(
  { type, fieldNames, truncatedOnSwitch }: RowFormat,
  program: Program,
  status: 0 | 1,
): unknown[] {
  const { id, weekMask, executionTime, origin } = program;
  if (!truncatedOnSwitch) return origin.map((value, position) => (position === rowPositions.status ? status : value));
  const values = fieldNames.map((fieldName, n) => {
    if (fieldName === 'executionTime') return DateUtils.convertToToday(executionTime);
    const value = program[fieldName];
    if (typeof value === 'number' && truncatedOnSwitch.includes(fieldName)) return Math.trunc(value);
    return origin[firstFieldPosition + n];
  });
  return [id, type, status, weekMask, ...values];
}
