/** On a phone a touch belongs to the view that it began on. */
export const blockTouchProps: object = {};
export const blockTapProps: object = {};
export const suppressNextClick = (): void => undefined;
