/** Plain HTTP with bytes both ways, above all to a device's own small server; in a browser the sandbox plays the network. */
import { fromBase64, toBase64 } from '../base64';
import { HttpError } from './HttpError';
import { askPhone } from '../askPhone';

export interface HttpRequest {
  url: string;
  /** With a body the request is a POST. */
  body?: Uint8Array;
  headers?: Record<string, string>;
  /** Milliseconds until the whole answer is there; without it the request may take for ever. */
  timeout?: number;
}

export interface HttpAnswer {
  status: number;
  bytes: Uint8Array;
  text(): string;
}

export interface Http {
  /** Any status is an answer, and none comes from a cache. Fails with an `HttpError` and nothing else. */
  request(request: HttpRequest): Promise<HttpAnswer>;
}

// Never `fetch`: a browser's console prints the address of one that fails.
export const http = {
  async request({ body, ...rest }) {
    const answer = await askPhone('http.request', {
      ...rest,
      method: body ? 'POST' : 'GET',
      body: body && toBase64(body),
    }).catch((error: Error) => {
      throw new HttpError(error.message === 'timeout' ? 'timeout' : 'network');
    });
    const bytes = fromBase64(answer.body);
    return { status: answer.status, bytes, text: () => new TextDecoder().decode(bytes) };
  },
} satisfies Http;
