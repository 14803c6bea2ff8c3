/** A phone hands the keys of a connected keyboard to its text fields only. */
import type { UseKeys } from './keys';

export const useKeys: UseKeys = () => undefined;

export const noFocus: object = {};
