/** Returns nothing on a phone, where a view needs no extra props to be zoomed with two fingers. */
import type { PinchProps } from './pinchProps';

export const pinchProps: PinchProps = () => ({});
