/** A phone's view needs nothing besides to be zoomed with two fingers. */
import type { Pinchable } from './pinchable';

export const pinchable: Pinchable = () => ({});
