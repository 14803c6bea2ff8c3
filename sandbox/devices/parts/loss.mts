/** Texts that go astray on a good line: the next few, or the next few of those that bear one of the names. */

export interface Loss {
  times: number;
  /** Each the word of a topic ("APPWT") or a `method`; without them every text counts. */
  of?: string[];
}

/** Refuses what was not understood: a walk would wait for a loss that never comes. */
export function validateLoss({ times, of }: Loss): Loss {
  if (Number.isInteger(times) && (of === undefined || Array.isArray(of))) return { times, of };
  throw new Error('a loss needs a whole number of "times", and "of" is a list of names');
}

/** True for a text that is lost, which uses up one of its times. */
export function takeLoss(loss: Loss | undefined, names: unknown[]) {
  if (!loss?.times || loss.of?.every(name => !names.includes(name))) return false;
  loss.times--;
  return true;
}
