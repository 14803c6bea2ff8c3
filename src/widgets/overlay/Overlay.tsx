/** Hands its children to the overlay host, which draws them above all screens. */
import { createContext, type ReactNode, use, useEffect, useId, useLayoutEffect } from 'react';
import { runInAction } from 'mobx';

import { laid, type Layer } from './overlays';

/** The key of the screen that something is drawn for. */
export const Owner = createContext<string | undefined>(undefined);

export interface OverlayProps {
  visible: boolean;
  layer?: Layer;
  onBack?: () => void;
  children: ReactNode;
}

export function Overlay({ visible, layer = 'dialog', onBack, children }: OverlayProps) {
  const id = useId();
  const owner = use(Owner);
  // No list of dependencies: whatever the owner draws anew is drawn anew up there.
  useLayoutEffect(() => {
    runInAction(() => {
      if (visible) laid.set(id, { element: children, layer, owner, onBack });
      else laid.delete(id);
    });
  });
  useEffect(() => () => void runInAction(() => laid.delete(id)), [id]);
  return null;
}
