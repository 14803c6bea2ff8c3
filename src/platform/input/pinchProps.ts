/**
 * Extra props for a view that the user zooms with two fingers. In a browser, they keep the browser from zooming the
 * whole page, and add zooming with the mouse wheel.
 */
export type PinchProps = (zoomBy: (factor: number) => void) => { style?: object };

export const pinchProps: PinchProps = zoomBy => ({
  style: { touchAction: 'none', userSelect: 'none', cursor: 'move' },
  onWheel: ({ deltaY }: WheelEvent) => zoomBy(2 ** (-deltaY / 600)),
});
