/** While one screen slides over another neither takes a tap: it was meant for what stood there before. */
import { lowerShield, raiseShield, swallowSecondTap } from '../widgets/overlay/shield';

/** Much longer than a slide: for one that never tells its end. */
const maxDuration = 1500;

let currentSlide: { from: string; to: string } | undefined;

/** Another screen is on top of the stack. The way back may be over before the second tap of a double tap comes. */
export function onSlideStart(from: string, to: string): void {
  currentSlide = { from, to };
  raiseShield('slide', maxDuration);
  swallowSecondTap();
}

/** A screen has come to rest. An earlier slide that ends late frees nothing. */
export const onSlideEnd = (screen: string): void => void (screen === currentSlide?.to && endSlides());

/**
 * A screen is no longer drawn. Only that is the end of a way back: of a screen that is left as soon as it was opened, the
 * stack tells that it has slid out before it tells that another one is on top.
 */
export const onScreenRemoved = (screen: string): void => void (screen === currentSlide?.from && endSlides());

export function endSlides(): void {
  currentSlide = undefined;
  lowerShield('slide');
}
