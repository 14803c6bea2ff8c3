import { registerRootComponent } from 'expo';

import { App } from './src/App';
// `App` imports this too. But only with this import, the whole app restarts when a developer edits a module that
// `start.ts` uses.
import './src/start';

registerRootComponent(App);
