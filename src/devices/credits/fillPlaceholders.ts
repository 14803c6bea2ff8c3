/** Translates texts that contain placeholders in braces, such as "{n} times". */
import { t, type TextKey } from '../../shell/i18n';

/** Translates a text and replaces its placeholders. Placeholders without a value stay in the text. */
export const fillPlaceholders = (key: TextKey, values: Record<string, string | number>): string =>
  t(key).replace(/\{(\w+)\}/g, (placeholder, name: string) => String(values[name] ?? placeholder));
