/**
 * Plain HTTP requests with binary bodies, mostly to the small web server of a device. In a browser, the sandbox
 * simulates the network.
 */
import { fromBase64, toBase64 } from '../base64';
import { HttpError } from './HttpError';
import { callSimulatedPhone } from '../callSimulatedPhone';

export interface HttpRequest {
  url: string;
  /** With a body, the request is a POST, otherwise a GET. */
  body?: Uint8Array;
  headers?: Record<string, string>;
  /** How long it may take until the whole response has arrived, in ms. Without it, the request may take forever. */
  timeout?: number;
}

export interface HttpResponse {
  status: number;
  bytes: Uint8Array;
  text(): string;
}

export interface Http {
  /** Resolves for any status code, and never from a cache. Rejects only with an `HttpError`. */
  request(request: HttpRequest): Promise<HttpResponse>;
}

// Not `fetch`: browsers log the URL of a failed request, and some URLs contain a password.
export const http = {
  async request({ body, ...rest }) {
    const answer = await callSimulatedPhone('http.request', {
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
