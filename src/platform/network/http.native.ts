/** Plain HTTP with bytes both ways, above all to a device's own small server. */
import type { Http } from './http';
import { limit } from '../waiting';
import { HttpError } from './httpError';

export const http = {
  async request({ url, body, headers, timeout }) {
    const call = new AbortController();
    let stopLimit: (() => void) | undefined;
    const late = new Promise<never>((_, reject) => {
      if (timeout === undefined) return;
      stopLimit = limit(timeout, () => {
        reject(new HttpError('timeout'));
        call.abort();
      });
    });
    const exchange = async () => {
      const answer = await fetch(url, {
        method: body ? 'POST' : 'GET',
        // An iPhone would otherwise keep the address in its cache file.
        headers: { 'Cache-Control': 'no-store', ...headers },
        body: body as Uint8Array<ArrayBuffer> | undefined,
        signal: call.signal,
      });
      const bytes = new Uint8Array(await answer.arrayBuffer());
      return { status: answer.status, bytes, text: () => new TextDecoder().decode(bytes) };
    };
    try {
      return await Promise.race([late, exchange()]);
    } catch (error) {
      throw error instanceof HttpError ? error : new HttpError('network');
    } finally {
      stopLimit?.();
    }
  },
} satisfies Http;
