/** While developing, an edited text shows on the open page at once. */
import { createAtom } from 'mobx';

const edition = createAtom('texts');
let shown: object | undefined;

/** Whoever draws a text draws it again after an edit. */
export const textIsRead = (): void => void edition.reportObserved();

/** The table itself calls it when it is loaded, and with each edit again. */
export function followEdits(texts: object, module: object | undefined): void {
  (module as { hot?: { accept(): void } } | undefined)?.hot?.accept();
  if (shown) {
    Object.assign(shown, texts);
    edition.reportChanged();
  } else shown = texts;
}
