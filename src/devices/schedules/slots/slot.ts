/** A slot of the schedule that a device keeps in itself, and the texts that ask for the slots and write one. */
import { DateUtils } from '../../../shell/dates';
import { numberOf } from '../../kit/readings/numberOf';
import { isCode } from '../../kit/readings/readings';

/** What the lists are opened with, and hand on to their editors. */
export interface ScheduleParams {
  macAddress: string;
  /** The two values are a start and a stop, and imply the mode. Otherwise they are a set value and a hysteresis. */
  isNewVersion: boolean;
  /** A high-temperature model: its values travel as they are shown, not in tenths. */
  isGaoWen: boolean;
  unit: string;
  /** The firmware knows schedules. */
  isCurrentVersion: boolean;
}

/** Where a slot holds what. Its id comes first. */
const positions = { start: 1, mode: 2, first: 3, second: 4, weekMask: 5, enabled: 6, end: 7 } as const;

export interface TempReserveSlot {
  /** As the device listed it: every write is this with some places changed. */
  orgin: readonly unknown[];
  /** Epoch milliseconds. Only a cold store's slot has an end. */
  start: number;
  end: number | undefined;
  /** 0 heats, or lets the level rise. */
  mode: number;
  /** As they travel. */
  first: number;
  second: number;
  /** Bit 0 is Sunday; 0 is once. */
  weekMask: number;
  enabled: boolean;
}

const maxSeconds = 2 ** 36;

function parseSlot(row: unknown): TempReserveSlot | undefined {
  if (!Array.isArray(row)) return undefined;
  const orgin = row as unknown[];
  const number = (position: number) => numberOf(orgin[position]);
  const time = (position: number) => (Math.abs(number(position)) < maxSeconds ? number(position) * 1000 : undefined);
  const start = time(positions.start);
  const mode = number(positions.mode);
  const first = number(positions.first);
  const second = number(positions.second);
  const weekMask = number(positions.weekMask);
  if (start === undefined || !Number.isInteger(weekMask) || weekMask < 0) return undefined;
  if (![number(0), mode, first, second].every(value => Number.isSafeInteger(Math.trunc(value)))) return undefined;
  return {
    orgin,
    start,
    end: time(positions.end),
    mode,
    first,
    second,
    weekMask,
    enabled: isCode(orgin[positions.enabled], 1),
  };
}

/** What can't be read is left out. */
export const parseSlots = (alarm: unknown[]): TempReserveSlot[] => alarm.flatMap(row => parseSlot(row) ?? []);

/** A slot that repeats has a time of day only. */
export const timeText = (ms: number | undefined, weekMask: number): string =>
  ms === undefined ? '--' : DateUtils.formatDate(new Date(ms), weekMask ? 'hh:mm' : 'yyyy-MM-dd hh:mm');

/** Tells whether a device holds a slot as it was written: with another second, 255 for every day, or used up by now. */
export const toComparableText = (row: unknown): string =>
  parseSlots([row])
    .map(({ orgin, start, end, weekMask, enabled, ...values }) => [
      orgin[0],
      enabled || (!weekMask && start < Date.now() + 60_000),
      ...[start, end].map(ms => timeText(ms, weekMask)),
      weekMask & 127,
      ...Object.values(values),
    ])
    .join();

export type SlotChanges = Partial<Record<keyof typeof positions, number>>;

/** The slot as it was listed, with some places changed. */
export function changeSlot({ orgin }: TempReserveSlot, changes: SlotChanges): unknown[] {
  const slot = [...orgin];
  for (const [name, value] of Object.entries(changes)) slot[positions[name as keyof SlotChanges]] = value;
  return slot;
}

export const topicsOf = (macAddress = '') => ({
  toDevice: `ServerProducerToClient${macAddress}`,
  fromDevice: `ClientProducerToServer${macAddress}`,
});

/** The device answers each with its whole `list`, and knows no other confirmation. */
export const messages = {
  findtemp: () => `{"method":"findtemp", "time":${DateUtils.getTimeStamp()}}`,
  findtempOfEditor: () => `{"method": "findtemp", "time":${DateUtils.getTimeStamp()}}`,
  addtemp: (slot: unknown[]) =>
    `{"method":"addtemp","alarm":${JSON.stringify(slot)},"time":${DateUtils.getTimeStamp()}}`,
};
