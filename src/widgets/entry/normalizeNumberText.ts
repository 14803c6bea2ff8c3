/**
 * Converts a typed number to ordinary digits, point and minus. Depending on the language, keyboards type a comma or a
 * Chinese full stop instead of the point, a dash instead of the minus, or full-width characters.
 */
export const normalizeNumberText = (text: string): string =>
  text
    .replace(/[\uff01-\uff5e]/g, wide => String.fromCharCode(wide.charCodeAt(0) - 0xfee0))
    .replace(/[,。]/g, '.')
    .replace(/[−–]/g, '-');
