/** A plain HTTP request without an answer. It never tells the address, which may hold a password. */
import type { HttpFailure } from '../phoneWire';

export class HttpError extends Error {
  constructor(readonly reason: HttpFailure) {
    super(reason);
  }
}
