/**
 * A typed number in plain digits, point and minus. Many keyboards have a comma for the point, and Chinese ones a full stop
 * of their own; theirs may also write everything as wide as a character, and others put a dash for the minus.
 */
export const plainNumber = (text: string): string =>
  text
    .replace(/[\uff01-\uff5e]/g, wide => String.fromCharCode(wide.charCodeAt(0) - 0xfee0))
    .replace(/[,。]/g, '.')
    .replace(/[−–]/g, '-');
