/** Hands its children to the overlay host, which draws them above all screens. */
import { createContext, type ReactNode, use, useEffect, useId, useLayoutEffect } from 'react';
import { runInAction } from 'mobx';

import { openOverlays, type Layer } from './overlays';

/** The key of the screen that something is drawn for. */
export const ScreenKeyContext = createContext<string | undefined>(undefined);

export interface OverlayProps {
  visible: boolean;
  layer?: Layer;
  onBack?: () => void;
  children: ReactNode;
}

export function Overlay({ visible, layer = 'dialog', onBack, children }: OverlayProps) {
  const id = useId();
  const screenKey = use(ScreenKeyContext);
  // No list of dependencies: whatever the owner draws anew is drawn anew up there.
  useLayoutEffect(() => {
    runInAction(() => {
      if (visible) openOverlays.set(id, { element: children, layer, screenKey, onBack });
      else openOverlays.delete(id);
    });
  });
  useEffect(() => () => void runInAction(() => openOverlays.delete(id)), [id]);
  return null;
}
