/** Starts the app before the first component renders, so that the first requests are sent as early as possible. */
import { configure } from 'mobx';

import { getScreenLoader } from './firstScreens';
import { preloadComponent } from './navigation/loadComponent';
import { logUncaughtErrors } from './platform/logUncaughtErrors';
import { AppStart } from './shell/AppStart';
import { startReconnectCheck } from './shell/links/mqtt';
import { watchTimeZone } from './watchTimeZone';

logUncaughtErrors();
// Screens change their state directly, without MobX actions.
configure({ enforceActions: 'never' });
startReconnectCheck();
watchTimeZone();

/** Loaded while the app waits for the network, so that the start-up screen closes sooner. */
export const loadNavigation = () => import('./navigation/Navigation');
preloadComponent(loadNavigation);

export const appStart = new AppStart(signedIn =>
  preloadComponent(getScreenLoader(signedIn ? 'WoDeSheBeiIndexScreen' : 'Login')),
);
appStart.start();
