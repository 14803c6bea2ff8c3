/** Reads a list of the back end's records at the door, so that one bad record or field costs nothing but itself. */

/** For each field of a record, what makes it of its type. */
export type Fields<T> = { [Name in keyof Required<T>]: (value: unknown) => T[Name] };

export const maybeText = (value: unknown): string | undefined =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : undefined;

export const text = (value: unknown): string => maybeText(value) ?? '';

export function maybeNumber(value: unknown): number | undefined {
  const number = Number(text(value).trim() || NaN);
  return Number.isFinite(number) ? number : undefined;
}

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** What is no list is an empty one, and what is no record is left out. Fields without a reader stay as they came. */
export function recordsOf<T>(list: unknown, fields: Fields<T>): T[] {
  const readers = Object.entries<(value: unknown) => unknown>(fields);
  return (Array.isArray(list) ? list : []).filter(isRecord).map(record => {
    const read = { ...record };
    for (const [name, reader] of readers) read[name] = reader(record[name]);
    return read as T;
  });
}
