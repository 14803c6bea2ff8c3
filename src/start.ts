/** What begins with the app, before anything is drawn: the first answers are under way while the cover appears. */
import { configure } from 'mobx';

import { codeOf } from './firstScreens';
import { expect } from './navigation/code';
import { survive } from './platform/uncaught';
import { AppStart } from './shell/AppStart';
import { startReconnectCheck } from './shell/links/mqtt';

survive();
// Screens write their own state, one field at a time, wherever an answer finds them.
configure({ enforceActions: 'never' });
startReconnectCheck();

/** The tree's code comes while the network is waited for, so that the cover need not wait for it. */
export const tree = () => import('./navigation/Navigation');
expect(tree);

export const start = new AppStart(signedIn => expect(codeOf(signedIn ? 'WoDeSheBeiIndexScreen' : 'Login')));
start.begin();
