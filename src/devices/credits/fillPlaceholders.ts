/** Texts of the tables that have names in braces in them. */
import { t, type TextKey } from '../../shell/i18n';

/** A name without a value stays as it is written. */
export const fillPlaceholders = (key: TextKey, values: Record<string, string | number>): string =>
  t(key).replace(/\{(\w+)\}/g, (written, name: string) => String(values[name] ?? written));
