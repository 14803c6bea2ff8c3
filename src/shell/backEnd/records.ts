/** Reads a list of the back end's records at the door, so that one bad record or field costs nothing but itself. */

/** For each field of a record, what makes it of its type. */
export type Fields<T> = { [Name in keyof Required<T>]: (value: unknown) => T[Name] };

export const asOptionalText = (value: unknown): string | undefined =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : undefined;

export const asText = (value: unknown): string => asOptionalText(value) ?? '';

export function asOptionalNumber(value: unknown): number | undefined {
  const number = Number(asText(value).trim() || NaN);
  return Number.isFinite(number) ? number : undefined;
}

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** What is no list is an empty one, and what is no record is left out. Fields without a reader stay as they came. */
export function parseRecords<T>(list: unknown, fields: Fields<T>): T[] {
  const parsers = Object.entries<(value: unknown) => unknown>(fields);
  return (Array.isArray(list) ? list : []).filter(isRecord).map(record => {
    const parsed = { ...record };
    for (const [name, parser] of parsers) parsed[name] = parser(record[name]);
    return parsed as T;
  });
}
