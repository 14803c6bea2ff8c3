/** Does nothing in a browser, where screen readers notice new text in a view with the role "status". */
export const announce = (_text: string): void => undefined;
