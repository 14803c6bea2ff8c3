/** Translated texts with placeholders in braces, such as "{n} times". */
import { t, type TextKey } from '../../shell/i18n';

/** Placeholders without a value stay in the text. */
export const fillPlaceholders = (key: TextKey, values: Record<string, string | number>): string =>
  t(key).replace(/\{(\w+)\}/g, (placeholder, name: string) => String(values[name] ?? placeholder));
