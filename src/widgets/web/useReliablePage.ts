import { useEffect, useLayoutEffect, useState } from 'react';

import { appInBackground } from '../../platform/appState';
import { type PageOptions, ReliablePage } from './ReliablePage';

const getAppState = () => (appInBackground.value ? 'background' : 'active');

/** Creates the `ReliablePage` of a component. The component must be an observer. */
export function useReliablePage(options: PageOptions): ReliablePage {
  const [page] = useState(() => new ReliablePage(getAppState()));
  useLayoutEffect(() => {
    page.options = options;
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
