/** Does nothing on a phone, where there is no tab key, and the upper layer receives all touches. */
import type { UseInert } from './useInert';

export const useInert: UseInert = () => null;
