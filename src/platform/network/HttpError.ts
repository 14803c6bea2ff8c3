/** An HTTP request that got no response. Never includes the URL, which may contain a password. */
import type { HttpFailure } from '../phoneProtocol';

export class HttpError extends Error {
  constructor(readonly reason: HttpFailure) {
    super(reason);
  }
}
