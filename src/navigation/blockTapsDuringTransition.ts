/** Ignores taps while one screen slides over another, because the user has aimed at the previous one. */
import { stopIgnoringTaps, ignoreTaps, ignoreSecondTap } from '../widgets/overlay/shield';

/** How long taps are blocked if the end of a transition is never reported, in ms. Much longer than a transition. */
const maxDuration = 1500;

let currentTransition: { from: string; to: string } | undefined;

/**
 * Runs when the top screen of the stack has changed. The transition can end before the second tap of a double tap, so
 * that tap is ignored separately.
 */
export function blockTapsDuringTransition(from: string, to: string): void {
  currentTransition = { from, to };
  ignoreTaps('slide', maxDuration);
  ignoreSecondTap();
}

/** Runs when a screen has finished sliding in. Ignores the end of an earlier transition. */
export function unblockTapsAfterTransition(screen: string): void {
  if (screen === currentTransition?.to) unblockTaps();
}

/**
 * Runs when a closed screen is removed, which ends the transition back. The stack's event "transitionEnd" can't be used
 * for that: if a screen is closed as soon as it was opened, the event comes before the stack reports the new top
 * screen.
 */
export function unblockTapsAfterRemoval(screen: string): void {
  if (screen === currentTransition?.from) unblockTaps();
}

export function unblockTaps(): void {
  currentTransition = undefined;
  stopIgnoringTaps('slide');
}
