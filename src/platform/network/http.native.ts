/** Plain HTTP with bytes both ways, above all to a device's own small server. */
import type { Http } from './http';
import { HttpError } from './httpError';

export const http = {
  async request({ url, body, headers, timeout }) {
    const limit = new AbortController();
    let timer: ReturnType<typeof setTimeout> | undefined;
    const late = new Promise<never>((_, reject) => {
      if (timeout === undefined) return;
      timer = setTimeout(() => {
        reject(new HttpError('timeout'));
        limit.abort();
      }, timeout);
    });
    const exchange = async () => {
      const answer = await fetch(url, {
        method: body ? 'POST' : 'GET',
        // An iPhone would otherwise keep the address in its cache file.
        headers: { 'Cache-Control': 'no-store', ...headers },
        body: body as Uint8Array<ArrayBuffer> | undefined,
        signal: limit.signal,
      });
      const bytes = new Uint8Array(await answer.arrayBuffer());
      return { status: answer.status, bytes, text: () => new TextDecoder().decode(bytes) };
    };
    try {
      return await Promise.race([late, exchange()]);
    } catch (error) {
      throw error instanceof HttpError ? error : new HttpError('network');
    } finally {
      clearTimeout(timer);
    }
  },
} satisfies Http;
