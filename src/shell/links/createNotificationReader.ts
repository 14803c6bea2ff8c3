/** Reads the messages that a device sends in Bluetooth notifications. */
import { fromBase64 } from '../../platform/base64';
import { startStopwatch } from '../../platform/timers';
import { joinBytes } from '../bytes';

/** How long an unreadable notification waits for the rest of its message, in ms. */
const maxPause = 1000;
/** How many notifications are joined at most. The longest known message, a master's list of its slaves, needs fewer. */
const maxPartCount = 200;

const [openBracket, openBrace] = [0x5b, 0x7b];
/** Whether a message may end with these bytes. It may have a line break after its last bracket. */
const mayEndMessage = (bytes: Uint8Array) => /[\]}]\s*$/.test(String.fromCharCode(...bytes.slice(-3)));

/**
 * Returns a function that reads the notifications of one subscription, given as Base64 texts. It returns `undefined`
 * until a message is complete.
 *
 * A notification holds only 182 to 509 bytes, depending on the phone, and devices may send a longer message in parts.
 * So a notification that can't be read by itself is joined with those before it. `parse` throws if a message is
 * unreadable.
 */
export function createNotificationReader<T>(
  parse: (message: Uint8Array) => T,
  logUnreadable = (error: unknown) => console.warn(`unreadable Bluetooth notification: ${String(error)}`),
): (notification: string) => T | undefined {
  let parts: Uint8Array[] = [];
  let timeSinceLastPart = () => Infinity;
  let hasLogged = false;

  function parseJoinedParts(): T | undefined {
    // The oldest parts may belong to a message whose end was lost. So try each part as the beginning of the message,
    // except for the last part, which can't be read by itself.
    for (const [index, part] of parts.slice(0, -1).entries()) {
      if (part[0] !== openBrace && part[0] !== openBracket) continue;
      try {
        const message = parse(joinBytes(parts.slice(index)));
        parts = [];
        return message;
      } catch {
        // Another part is missing, or the message begins later.
      }
    }
    return undefined;
  }

  return notification => {
    const bytes = fromBase64(notification);
    try {
      return parse(bytes);
    } catch (error) {
      // Log only the first error, because a device may send all its messages in parts.
      if (!hasLogged) logUnreadable(error);
      hasLogged = true;
    }
    if (timeSinceLastPart() > maxPause) parts = [];
    timeSinceLastPart = startStopwatch();
    parts = [...parts, bytes].slice(-maxPartCount);
    // A long message has about a hundred parts. To parse all of them again after each part would be slow on a phone.
    return mayEndMessage(bytes) ? parseJoinedParts() : undefined;
  };
}
