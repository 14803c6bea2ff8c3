/**
 * Hides the parts of a view's content that are outside the view. Not `overflow: 'hidden'`: a browser would still scroll
 * such a view sideways, to show a text field of a screen that is sliding in.
 */
export const clipStyle: object = { overflow: 'clip' };
