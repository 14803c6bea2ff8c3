/** Plain HTTP requests with binary bodies, mostly to the small web server of a device. */
import type { Http } from './http';
import { startTimeout } from '../timers';
import { HttpError } from './HttpError';

export const http = {
  async request({ url, body, headers, timeout }) {
    const abortController = new AbortController();
    let stopTimeout: (() => void) | undefined;
    // Can only reject, never resolve. Without a `timeout` it stays pending, so the request alone
    // decides the race.
    const timedOut = new Promise<never>((_, reject) => {
      if (timeout === undefined) return;
      stopTimeout = startTimeout(timeout, () => {
        // Rejects before aborting, so that the race is settled as `timeout`. The abort makes the
        // fetch fail too, and that error would count as `network`.
        reject(new HttpError('timeout'));
        abortController.abort();
      });
    });
    const sendRequest = async () => {
      const answer = await fetch(url, {
        method: body ? 'POST' : 'GET',
        headers,
        body: body as Uint8Array<ArrayBuffer> | undefined,
        signal: abortController.signal,
      });
      const bytes = new Uint8Array(await answer.arrayBuffer());
      return { status: answer.status, bytes, text: () => new TextDecoder().decode(bytes) };
    };
    try {
      return await Promise.race([timedOut, sendRequest()]);
    } catch (error) {
      // The original error is dropped because its message may contain the URL.
      throw error instanceof HttpError ? error : new HttpError('network');
    } finally {
      // Also runs after a success, so that no timer is left behind for a finished request.
      stopTimeout?.();
    }
  },
} satisfies Http;
