/** Ignores taps while one screen slides over another, because the user has aimed at the previous one. */
import { stopIgnoringTaps, ignoreTaps, ignoreSecondTap } from '../widgets/overlay/shield';

/** How long taps are blocked if the end of a transition is never reported, in ms. Much longer than a transition. */
const maxDuration = 1500;

let currentTransition: { from: string; to: string } | undefined;

/**
 * Call this when the top screen of the stack has changed. The transition can end before the second tap of a double
 * tap, so this tap is ignored separately.
 */
export function blockTapsDuringTransition(from: string, to: string): void {
  currentTransition = { from, to };
  ignoreTaps('slide', maxDuration);
  ignoreSecondTap();
}

/**
 * Accepts taps again when a screen has finished sliding in. Does nothing if this was the end of an earlier
 * transition.
 */
export function unblockTapsAfterTransition(screen: string): void {
  if (screen === currentTransition?.to) unblockTaps();
}

/**
 * Accepts taps again when a closed screen was removed, because the transition back has then ended. The stack's event
 * "transitionEnd" can't be used here: if a screen is closed as soon as it was opened, the event comes before the
 * stack reports the new top screen.
 */
export function unblockTapsAfterRemoval(screen: string): void {
  if (screen === currentTransition?.from) unblockTaps();
}

export function unblockTaps(): void {
  currentTransition = undefined;
  stopIgnoringTaps('slide');
}
