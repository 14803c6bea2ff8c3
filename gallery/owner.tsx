/** Plays the owner of a widget: keeps its value, opens and closes it, and says what it calls. */
import { createContext, type ReactNode, use, useState } from 'react';

import { Button } from '../src/widgets/buttons/Button';
import { toast } from '../src/widgets/overlay/overlays';

/** Whether a form is shown by itself, and not among all others. */
export const Alone = createContext(true);

interface OwnerProps<T> {
  /** The value at first. */
  of: T;
  children: (value: T, keep: (value: T) => void) => ReactNode;
}
export function Owner<T>({ of, children }: OwnerProps<T>) {
  const [value, keep] = useState(of);
  return children(value, keep);
}

/** For dialogs: one that is shown alone stands open at once. */
export function Opened({ children }: { children: (visible: boolean, close: () => void) => ReactNode }) {
  const [visible, setVisible] = useState(use(Alone));
  return (
    <>
      <Button text="Open" testID="opens" onPress={() => setVisible(true)} />
      {children(visible, () => setVisible(false))}
    </>
  );
}

/** For what a widget calls: it is shown with what it was given. */
export const told =
  (name: string) =>
  (...given: unknown[]): void =>
    toast(`${name} ${given.map(one => JSON.stringify(one)).join(', ')}`, 1500);
