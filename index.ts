import { registerRootComponent } from 'expo';

import { App } from './src/App';
// Also from here: an edit of what the start stands on then starts the app anew, in place of half of it.
import './src/start';

registerRootComponent(App);
