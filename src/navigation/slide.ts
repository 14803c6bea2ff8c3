/** While one screen slides over another neither takes a tap: it was meant for what stood there before. */
import { lowerShield, raiseShield, swallowSecondTap } from '../widgets/overlay/shield';

/** Much longer than a slide: for one that never tells its end. */
const atMost = 1500;

let now: { from: string; to: string } | undefined;

/** Another screen is on top of the stack. The way back may be over before the second tap of a double tap comes. */
export function slideBegan(from: string, to: string): void {
  now = { from, to };
  raiseShield('slide', atMost);
  swallowSecondTap();
}

/** A screen has come to rest. An earlier slide that ends late frees nothing. */
export const cameToRest = (screen: string): void => void (screen === now?.to && endSlides());

/**
 * A screen is no longer drawn. Only that is the end of a way back: of a screen that is left as soon as it was opened, the
 * stack tells that it has slid out before it tells that another one is on top.
 */
export const hasGone = (screen: string): void => void (screen === now?.from && endSlides());

export function endSlides(): void {
  now = undefined;
  lowerShield('slide');
}
