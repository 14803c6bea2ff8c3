/** A phone hands the keys of a connected keyboard to its text fields only. */
import type { UseKeyPress } from './useKeyPress';

export const useKeyPress: UseKeyPress = () => undefined;

export const keepFocusProps: object = {};
