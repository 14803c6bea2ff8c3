/** Simulates messages that get lost although the connection works. */

export interface MessageLoss {
  /** How many more messages get lost. */
  times: number;
  /**
   * The topic names (such as "APPWT") or methods of the messages that get lost. Without this, any message can get lost.
   */
  of?: string[];
}

/**
 * Throws an error if the values are invalid. Without the error, a browser test would wait for a loss that never
 * happens.
 */
export function validateLoss({ times, of }: MessageLoss): MessageLoss {
  if (Number.isInteger(times) && (of === undefined || Array.isArray(of))) return { times, of };
  throw new Error('a loss needs a whole number of "times", and "of" is a list of names');
}

/**
 * Returns whether a message gets lost. If so, reduces `loss.times` by 1. `names` contains the topic name and the method
 * of the message.
 */
export function consumeMessageLoss(loss: MessageLoss | undefined, names: unknown[]) {
  if (!loss?.times) return false;
  const canLoseMessage = !loss.of || loss.of.some(name => names.includes(name));
  if (!canLoseMessage) return false;
  loss.times--;
  return true;
}
