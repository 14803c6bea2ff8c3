/** While one screen slides over another neither takes a tap: it was meant for what stood there before. */
import { lowerShield, raiseShield } from '../widgets/overlay/shield';

/** Much longer than a slide: for one that never tells its end. */
const atMost = 1500;

let now: { from: string; to: string } | undefined;

/** Another screen is on top of the stack. */
export function slideBegan(from: string, to: string): void {
  now = { from, to };
  raiseShield('slide', atMost);
}

/** A screen has come to rest, or is gone. An earlier slide that ends late frees nothing. */
export function slideEnded(screen: string, gone: boolean): void {
  if (screen === (gone ? now?.from : now?.to)) endSlides();
}

export function endSlides(): void {
  now = undefined;
  lowerShield('slide');
}
