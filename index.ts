import { registerRootComponent } from 'expo';

import { App } from './src/App';
// `App` imports this too. Because of this import, an edit of a module that `start.ts` uses restarts the whole app.
import './src/start';

registerRootComponent(App);
