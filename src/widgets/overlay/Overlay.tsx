/** Passes its children to `OverlayHost`, which draws them above all screens. */
import { createContext, type ReactNode, use, useEffect, useId, useLayoutEffect } from 'react';
import { runInAction } from 'mobx';

import { openOverlays, type Layer } from './overlays';

/** The navigation key of the screen that a component belongs to. */
export const ScreenKeyContext = createContext<string | undefined>(undefined);

export interface OverlayProps {
  visible: boolean;
  layer?: Layer;
  /** Runs for the back key. Without it, the back key does nothing while this is the topmost overlay. */
  onBackKey?: () => void;
  children: ReactNode;
}

export function Overlay({ visible, layer = 'dialog', onBackKey, children }: OverlayProps) {
  const id = useId();
  const screenKey = use(ScreenKeyContext);
  // No dependency list: the host must get the new children after every render.
  useLayoutEffect(() => {
    runInAction(() => {
      if (visible) openOverlays.set(id, { element: children, layer, screenKey, onBackKey });
      else openOverlays.delete(id);
    });
  });
  useEffect(() => {
    const handleUnmount = () => {
      runInAction(() => openOverlays.delete(id));
    };
    return handleUnmount;
  }, [id]);
  return null;
}
