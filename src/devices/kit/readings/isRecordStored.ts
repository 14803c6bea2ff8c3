/**
 * Whether a supply has stored the record that was sent. Supplies that calculate with binary fractions may report a
 * value that is off by one, but a value that equals the previous one was not stored.
 */
export const isRecordStored = (
  sent: { record: readonly number[]; previousRecord: readonly number[] },
  reported: readonly number[],
): boolean =>
  sent.record.every((sentValue, position) => {
    const reportedValue = reported[position]!;
    if (reportedValue === sentValue) return true;
    const hasChanged = reportedValue !== sent.previousRecord[position];
    return hasChanged && Math.abs(reportedValue - sentValue) <= 1;
  });
