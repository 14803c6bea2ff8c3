/**
 * Simulates the screen that uses a widget: keeps the value, opens dialogs, and shows which event handlers are called.
 */
import { createContext, type ReactNode, use, useState } from 'react';

import { Button } from '../src/widgets/buttons/Button';
import { toast } from '../src/widgets/overlay/overlays';

/** Whether the gallery shows only one variant instead of all. */
export const IsShownAlone = createContext(true);

interface WithStateProps<T> {
  initial: T;
  children: (value: T, setValue: (value: T) => void) => ReactNode;
}
/** Keeps the value of a widget while the user changes it. */
export function WithState<T>({ initial, children }: WithStateProps<T>) {
  const [value, setValue] = useState(initial);
  return children(value, setValue);
}

/** Shows a button that opens a dialog. If the gallery shows only this variant, the dialog is open from the start. */
export function WithOpenButton({ children }: { children: (visible: boolean, close: () => void) => ReactNode }) {
  const [visible, setVisible] = useState(use(IsShownAlone));
  return (
    <>
      <Button text="Open" testID="open-button" onPress={() => setVisible(true)} />
      {children(visible, () => setVisible(false))}
    </>
  );
}

/** Returns an event handler that shows its name and arguments in a toast. */
export const showCall =
  (name: string) =>
  (...args: unknown[]): void =>
    toast(`${name} ${args.map(arg => JSON.stringify(arg)).join(', ')}`, 1500);
