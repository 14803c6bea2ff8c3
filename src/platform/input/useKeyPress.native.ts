/** Does nothing on a phone, which sends the keys of a connected keyboard only to text fields. */
import type { UseKeyPress } from './useKeyPress';

export const useKeyPress: UseKeyPress = () => undefined;

export const keepFocusProps: object = {};
