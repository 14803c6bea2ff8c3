/** Nothing to block on a phone: a touch only affects the view on which it started. */
export const blockTouchProps: object = {};
export const blockTapProps: object = {};
export const suppressNextClick = (): void => undefined;
