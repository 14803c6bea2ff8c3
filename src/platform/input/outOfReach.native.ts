/** On a phone the layer above takes every touch, and there is no tab key. */
import type { UseOutOfReach } from './outOfReach';

export const useOutOfReach: UseOutOfReach = () => null;
