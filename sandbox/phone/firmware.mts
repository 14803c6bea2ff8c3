/** What every module near the phone is built from. */

/** A module's inner life. It speaks through `say`, which it got when it was built. */
export interface Firmware {
  hear(bytes: Buffer): void;
  /** Comes every two seconds while somebody is linked. */
  beat?(): void;
}
export type Build = (say: (bytes: Buffer) => void) => Firmware;

/** For modules that speak texts. */
export const speak = (say: (bytes: Buffer) => void) => (message: object) => say(Buffer.from(JSON.stringify(message)));
