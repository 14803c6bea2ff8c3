/** During development, shows an edited text immediately on the open screen. */
import { createAtom } from 'mobx';

const textsAtom = createAtom('texts');
/** The object that the app reads its texts from. Stays the same when `texts.ts` is loaded again after an edit. */
let shownTexts: object | undefined;

/** Call this during rendering. The component then renders again after each edit of the texts. */
export const observeTextEdits = (): void => void textsAtom.reportObserved();

/** `texts.ts` calls this when it is loaded, and after each edit of that file. */
export function enableHotReload(texts: object, module: object | undefined): void {
  const { hot } = (module ?? {}) as { hot?: { accept(): void } };
  // Tells the bundler that an edit of `texts.ts` needs no restart of the app.
  hot?.accept();
  if (!shownTexts) {
    shownTexts = texts;
    return;
  }
  Object.assign(shownTexts, texts);
  textsAtom.reportChanged();
}
