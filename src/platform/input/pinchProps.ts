/** What a view needs besides to be zoomed with two fingers. A browser would zoom its page, and a mouse has a wheel instead. */
export type PinchProps = (zoomBy: (factor: number) => void) => { style?: object };

export const pinchProps: PinchProps = zoomBy => ({
  style: { touchAction: 'none', userSelect: 'none', cursor: 'move' },
  onWheel: ({ deltaY }: WheelEvent) => zoomBy(2 ** (-deltaY / 600)),
});
