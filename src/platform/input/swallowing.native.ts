/** On a phone a touch belongs to the view that it began on. */
export const swallowing: object = {};
export const swallowingTaps: object = {};
export const swallowClick = (): void => undefined;
