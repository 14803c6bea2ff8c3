import { useEffect, useLayoutEffect, useState } from 'react';

import { appInBackground } from '../../platform/appState';
import { type PageCallbacks, ReliablePage } from './ReliablePage';

const getAppState = () => (appInBackground.value ? 'background' : 'active');

/** Creates the `ReliablePage` of a component. The component must be an observer. */
export function useReliablePage(callbacks: PageCallbacks): ReliablePage {
  const [page] = useState(() => new ReliablePage(getAppState()));
  useLayoutEffect(() => {
    page.callbacks = callbacks;
  });
  useEffect(() => {
    page.handleMount();
    const unsubscribe = appInBackground.onChange(() => page.handleAppStateChange(getAppState()));
    return () => {
      unsubscribe();
      page.handleUnmount();
    };
  }, [page]);
  return page;
}
