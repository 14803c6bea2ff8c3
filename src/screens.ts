/** Where the code of each route lies. A route without a row shows a placeholder. */
import type { Screens } from './navigation/lazyScreen';

export const screens: Screens = {};
