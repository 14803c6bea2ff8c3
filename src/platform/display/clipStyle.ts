/** Cuts off what leaves a view. A browser would scroll what is "hidden" sideways, to a field of a screen that is still sliding in. */
export const clipStyle: object = { overflow: 'clip' };
