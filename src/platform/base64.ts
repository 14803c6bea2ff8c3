/** Converts bytes to Base64 text and back. Native modules and the sandbox exchange bytes in this form. */

export const toBase64 = (bytes: Iterable<number>): string =>
  btoa(Array.from(bytes, byte => String.fromCharCode(byte & 255)).join(''));

export const fromBase64 = (text: string): Uint8Array => Uint8Array.from(atob(text), letter => letter.charCodeAt(0));
