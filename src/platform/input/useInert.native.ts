/** On a phone the layer above takes every touch, and there is no tab key. */
import type { UseInert } from './useInert';

export const useInert: UseInert = () => null;
