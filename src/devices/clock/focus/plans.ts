/** The focus timer's two records: a plan, and how far the current one has come. */
import { clamp } from '../../../shell/clamp';
import { t } from '../../../shell/i18n';
import { maybeText } from '../../../shell/backEnd/records';
import { listOf, numberAt, numbersAt } from '../lists';

/** A field that was emptied goes to the clock as the empty text. */
export type Minutes = number | '';

export interface TomatoPlan {
  name: string;
  focus: Minutes;
  rest: Minutes;
  /** Only 1 is on. */
  sound: number;
  completed: number;
  /** What a newer clock adds goes back to it as it came. */
  more: unknown[];
}

function planOf(record: unknown): TomatoPlan | undefined {
  const fields = listOf(record) ?? [];
  const name = maybeText(fields[0]);
  const numbers = numbersAt(fields, { sound: 3, completed: 4 });
  if (name === undefined || !numbers) return undefined;
  return { name, focus: numberAt(fields, 1) ?? '', rest: numberAt(fields, 2) ?? '', ...numbers, more: fields.slice(5) };
}

/** The clock knows a plan by its place, so one that can't be read keeps it. */
export type Plans = (TomatoPlan | undefined)[];
export const plansOf = (param: unknown): Plans | undefined => listOf(param)?.map(planOf);

export const recordOf = ({ name, focus, rest, sound, completed, more }: TomatoPlan): unknown[] => [
  name,
  focus,
  rest,
  sound,
  completed,
  ...more,
];

export const nameOf = (plan: TomatoPlan | undefined): string => plan?.name || t('WEATHER待定');

export const typedMinutes = (text: string): Minutes => (/^\d/.test(text) ? parseInt(text, 10) : '');

const states = ['idle', 'paused', 'running', 'finished'] as const;

export interface TomatoStatus {
  state: (typeof states)[number];
  resting: boolean;
  /** Which focus period of a set of four. */
  cycle: number;
  /** Place of the current plan. */
  plan: number;
  /** The current period and what is left of it, in seconds. */
  length: number;
  left: number;
  /** When the clock said so, by the phone's clock. */
  heardAt: number;
}

export function statusOf(param: unknown): TomatoStatus | undefined {
  const read = numbersAt(param, { state: 0, phase: 1, cycle: 2, plan: 4, minutes: 5, left: 6 });
  const state = read && states[read.state];
  if (!read || !state) return undefined;
  const { phase, cycle, plan, minutes, left } = read;
  return { state, resting: phase !== 0, cycle, plan, length: minutes * 60, left, heardAt: Date.now() };
}

export const dim = 0.4;

/** What the face shows. It goes by the time since the report, for timers stand still while a phone sleeps. */
export function faceAt({ state, length, left, heardAt }: TomatoStatus, now: number) {
  const filled = (seconds: number) => (length > 0 ? clamp(1 - seconds / length, 0, 1) : 0);
  if (state === 'paused') return { durationTime: left, progress: filled(left), opacity: dim, moving: false };
  if (state !== 'running') return { durationTime: length, progress: 0, opacity: dim, moving: false };
  const gone = Math.max(0, now - heardAt) / 1000;
  if (gone >= Math.max(1, left)) return { durationTime: 0, progress: 0, opacity: dim, moving: false };
  const opacity = gone % 1 < 0.5 ? 1 : dim;
  return { durationTime: left - Math.floor(gone), progress: filled(left - gone), opacity, moving: true };
}
