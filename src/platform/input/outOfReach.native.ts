/** On a phone the layer above takes every touch, and there is no tab key. */
import type { OutOfReach } from './outOfReach';

export const outOfReach: OutOfReach = () => undefined;
