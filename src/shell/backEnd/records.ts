/** Parses lists of records from the back end. An invalid record or field doesn't affect the others. */

/** For each field of a record, the function that converts a received value to the field's type. */
export type FieldParsers<T> = { [Name in keyof Required<T>]: (value: unknown) => T[Name] };

export const asOptionalText = (value: unknown): string | undefined =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : undefined;

export const asText = (value: unknown): string => asOptionalText(value) ?? '';

export function asOptionalNumber(value: unknown): number | undefined {
  const text = asText(value).trim();
  // `Number('')` would be 0.
  if (!text) return undefined;
  const number = Number(text);
  return Number.isFinite(number) ? number : undefined;
}

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/**
 * Returns an empty list if `list` isn't one, and leaves out entries that aren't records. Keeps fields without a parser.
 */
export function parseRecords<T>(list: unknown, fields: FieldParsers<T>): T[] {
  const parsers = Object.entries<(value: unknown) => unknown>(fields);
  const records = Array.isArray(list) ? list.filter(isRecord) : [];
  return records.map(record => {
    const parsed = { ...record };
    for (const [name, parser] of parsers) parsed[name] = parser(record[name]);
    return parsed as T;
  });
}
