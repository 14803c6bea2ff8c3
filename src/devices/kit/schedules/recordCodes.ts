/** The codes that the back end stores as the `type` and the `state` of a timer, delay or loop. */

export const recordTypes = {
  /** A timer that runs once. */
  once: '0',
  /** A timer that runs every week on the selected weekdays. */
  weekly: '1',
  delay: '2',
  loop: '3',
} as const;
export type RecordType = (typeof recordTypes)[keyof typeof recordTypes];

export const recordStates = { enabled: '0', disabled: '1' } as const;
export type RecordState = (typeof recordStates)[keyof typeof recordStates];
