/** Plays the owner of a widget: keeps its value, opens and closes it, and says what it calls. */
import { createContext, type ReactNode, use, useState } from 'react';

import { Button } from '../src/widgets/buttons/Button';
import { toast } from '../src/widgets/overlay/overlays';

/** Whether a form is shown by itself, and not among all others. */
export const IsShownAlone = createContext(true);

interface WithStateProps<T> {
  /** The value at first. */
  initial: T;
  children: (value: T, setValue: (value: T) => void) => ReactNode;
}
export function WithState<T>({ initial, children }: WithStateProps<T>) {
  const [value, setValue] = useState(initial);
  return children(value, setValue);
}

/** For dialogs: one that is shown alone stands open at once. */
export function WithOpenButton({ children }: { children: (visible: boolean, close: () => void) => ReactNode }) {
  const [visible, setVisible] = useState(use(IsShownAlone));
  return (
    <>
      <Button text="Open" testID="opens" onPress={() => setVisible(true)} />
      {children(visible, () => setVisible(false))}
    </>
  );
}

/** For what a widget calls: it is shown with what it was given. */
export const showCall =
  (name: string) =>
  (...args: unknown[]): void =>
    toast(`${name} ${args.map(one => JSON.stringify(one)).join(', ')}`, 1500);
