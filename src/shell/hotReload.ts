/** While developing, an edited text shows on the open page at once. */
import { createAtom } from 'mobx';

const textsAtom = createAtom('texts');
let shownTexts: object | undefined;

/** Whoever draws a text draws it again after an edit. */
export const observeTextEdits = (): void => void textsAtom.reportObserved();

/** The table itself calls it when it is loaded, and with each edit again. */
export function enableHotReload(texts: object, module: object | undefined): void {
  (module as { hot?: { accept(): void } } | undefined)?.hot?.accept();
  if (shownTexts) {
    Object.assign(shownTexts, texts);
    textsAtom.reportChanged();
  } else shownTexts = texts;
}
