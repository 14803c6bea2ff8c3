/** Parses the focus timer's plans and its status, and calculates what the running timer shows. */
import { clamp } from '../../../shell/clamp';
import { t } from '../../../shell/i18n';
import { asOptionalNumber, asOptionalText } from '../../../shell/backEnd/records';
import { asOptionalList, parseNumberFields } from '../listItems';

/** A number of minutes. If the clock reports none, this is an empty text, which the app also sends back. */
export type Minutes = number | '';

export interface TomatoPlan {
  name: string;
  focus: Minutes;
  rest: Minutes;
  /** 1 if a sound reminds the user. All other values mean off. */
  sound: number;
  /** How many focus periods of this plan were completed. */
  completed: number;
  /** Additional fields from newer clocks. They are sent back unchanged. */
  unknownFields: unknown[];
}

function parsePlan(record: unknown): TomatoPlan | undefined {
  const fields = asOptionalList(record) ?? [];
  const [nameField, focusField, restField] = fields;
  const name = asOptionalText(nameField);
  const numbers = parseNumberFields(fields, { sound: 3, completed: 4 });
  if (name === undefined || !numbers) return undefined;
  return {
    name,
    focus: asOptionalNumber(focusField) ?? '',
    rest: asOptionalNumber(restField) ?? '',
    ...numbers,
    unknownFields: fields.slice(5),
  };
}

/** A plan is identified by its position, so a plan that can't be parsed is `undefined` instead of being left out. */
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

const timerStates = ['idle', 'paused', 'running', 'finished'] as const;

export interface TomatoStatus {
  state: (typeof timerStates)[number];
  isResting: boolean;
  /** The current focus period in a set of four, from 0 to 3. */
  cycle: number;
  /** Position of the current plan in the list. */
  plan: number;
  /** Length of the current focus or rest period. */
  periodSeconds: number;
  secondsLeft: number;
  /** When the phone received this status, in ms since 1970. */
  reportedAt: number;
}

export function parseTomatoStatus(param: unknown): TomatoStatus | undefined {
  const numbers = parseNumberFields(param, { state: 0, phase: 1, cycle: 2, plan: 4, minutes: 5, secondsLeft: 6 });
  if (!numbers) return undefined;
  const { phase, cycle, plan, minutes, secondsLeft } = numbers;
  const state = timerStates[numbers.state];
  if (!state) return undefined;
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

/** The opacity of dimmed icons. Each icon stands for a focus period. */
export const dimmedOpacity = 0.4;

/**
 * Calculates what the timer's screen shows at the time `now`, which is in ms since 1970. `durationTime` is the
 * displayed time in seconds, `progress` is between 0 and 1, and `opacity` is for the icon of the current focus period.
 *
 * The remaining time follows from the time of the last report, because a JavaScript timer would stop while the phone
 * sleeps.
 */
export function calculateTimerDisplay({ state, periodSeconds, secondsLeft, reportedAt }: TomatoStatus, now: number) {
  const calculateProgress = (seconds: number) => (periodSeconds > 0 ? clamp(1 - seconds / periodSeconds, 0, 1) : 0);
  const stopped = { opacity: dimmedOpacity, isCountingDown: false };
  if (state === 'paused') return { durationTime: secondsLeft, progress: calculateProgress(secondsLeft), ...stopped };
  if (state !== 'running') return { durationTime: periodSeconds, progress: 0, ...stopped };

  const elapsedSeconds = Math.max(0, now - reportedAt) / 1000;
  // The countdown lasts at least a second, even if the clock reports that no time is left.
  const hasEnded = elapsedSeconds >= Math.max(1, secondsLeft);
  if (hasEnded) return { durationTime: 0, progress: 0, ...stopped };
  const isFirstHalfOfSecond = elapsedSeconds % 1 < 0.5;
  return {
    durationTime: secondsLeft - Math.floor(elapsedSeconds),
    progress: calculateProgress(secondsLeft - elapsedSeconds),
    // The icon blinks once a second.
    opacity: isFirstHalfOfSecond ? 1 : dimmedOpacity,
    isCountingDown: true,
  };
}
