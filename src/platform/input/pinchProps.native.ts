/** A phone's view needs nothing besides to be zoomed with two fingers. */
import type { PinchProps } from './pinchProps';

export const pinchProps: PinchProps = () => ({});
