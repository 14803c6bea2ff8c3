/** The focus timer's two records: a plan, and how far the current one has come. */
import { clamp } from '../../../shell/clamp';
import { t } from '../../../shell/i18n';
import { asOptionalText } from '../../../shell/backEnd/records';
import { asOptionalList, numberAt, numbersAt } from '../listItems';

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
  unknownFields: unknown[];
}

function parsePlan(record: unknown): TomatoPlan | undefined {
  const fields = asOptionalList(record) ?? [];
  const name = asOptionalText(fields[0]);
  const numbers = numbersAt(fields, { sound: 3, completed: 4 });
  if (name === undefined || !numbers) return undefined;
  return {
    name,
    focus: numberAt(fields, 1) ?? '',
    rest: numberAt(fields, 2) ?? '',
    ...numbers,
    unknownFields: fields.slice(5),
  };
}

/** The clock knows a plan by its place, so one that can't be read keeps it. */
export type Plans = (TomatoPlan | undefined)[];
export const parsePlans = (param: unknown): Plans | undefined => asOptionalList(param)?.map(parsePlan);

export const toPlanRecord = ({ name, focus, rest, sound, completed, unknownFields }: TomatoPlan): unknown[] => [
  name,
  focus,
  rest,
  sound,
  completed,
  ...unknownFields,
];

export const planName = (plan: TomatoPlan | undefined): string => plan?.name || t('WEATHER待定');

export const parseMinutes = (text: string): Minutes => (/^\d/.test(text) ? parseInt(text, 10) : '');

const timerStates = ['idle', 'paused', 'running', 'finished'] as const;

export interface TomatoStatus {
  state: (typeof timerStates)[number];
  isResting: boolean;
  /** Which focus period of a set of four. */
  cycle: number;
  /** Place of the current plan. */
  plan: number;
  /** The current period and what is left of it, in seconds. */
  periodSeconds: number;
  secondsLeft: number;
  /** When the clock said so, by the phone's clock. */
  reportedAt: number;
}

export function parseTomatoStatus(param: unknown): TomatoStatus | undefined {
  const numbers = numbersAt(param, { state: 0, phase: 1, cycle: 2, plan: 4, minutes: 5, secondsLeft: 6 });
  const state = numbers && timerStates[numbers.state];
  if (!numbers || !state) return undefined;
  const { phase, cycle, plan, minutes, secondsLeft } = numbers;
  return {
    state,
    isResting: phase !== 0,
    cycle,
    plan,
    periodSeconds: minutes * 60,
    secondsLeft,
    reportedAt: Date.now(),
  };
}

export const dimmedOpacity = 0.4;

/** What the face shows. It goes by the time since the report, for timers stand still while a phone sleeps. */
export function calculateFace({ state, periodSeconds, secondsLeft, reportedAt }: TomatoStatus, now: number) {
  const progressAt = (seconds: number) => (periodSeconds > 0 ? clamp(1 - seconds / periodSeconds, 0, 1) : 0);
  if (state === 'paused')
    return { durationTime: secondsLeft, progress: progressAt(secondsLeft), opacity: dimmedOpacity, isMoving: false };
  if (state !== 'running') return { durationTime: periodSeconds, progress: 0, opacity: dimmedOpacity, isMoving: false };
  const elapsedSeconds = Math.max(0, now - reportedAt) / 1000;
  if (elapsedSeconds >= Math.max(1, secondsLeft))
    return { durationTime: 0, progress: 0, opacity: dimmedOpacity, isMoving: false };
  const opacity = elapsedSeconds % 1 < 0.5 ? 1 : dimmedOpacity;
  return {
    durationTime: secondsLeft - Math.floor(elapsedSeconds),
    progress: progressAt(secondsLeft - elapsedSeconds),
    opacity,
    isMoving: true,
  };
}
