/** What begins with the app, before anything is drawn: the first answers are under way while the cover appears. */
import { configure } from 'mobx';

import { getLoader } from './firstScreens';
import { preload } from './navigation/loadComponent';
import { logUncaughtErrors } from './platform/logUncaughtErrors';
import { AppStart } from './shell/AppStart';
import { startReconnectCheck } from './shell/links/mqtt';

logUncaughtErrors();
// Screens write their own state, one field at a time, wherever an answer finds them.
configure({ enforceActions: 'never' });
startReconnectCheck();

/** The tree's code comes while the network is waited for, so that the cover need not wait for it. */
export const tree = () => import('./navigation/Navigation');
preload(tree);

export const start = new AppStart(signedIn => preload(getLoader(signedIn ? 'WoDeSheBeiIndexScreen' : 'Login')));
start.start();
