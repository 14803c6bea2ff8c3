/** The moments after which a connection may be dead without having closed: another network, or the app back in front. */
import { AppState } from 'react-native';

import type { onLineInDoubt as inBrowser } from './lineInDoubt';
import { NetInfo } from './netInfo';

export const onLineInDoubt = (listener => {
  AppState.addEventListener('change', state => state === 'active' && listener());
  NetInfo.addEventListener(() => listener());
}) satisfies typeof inBrowser;
