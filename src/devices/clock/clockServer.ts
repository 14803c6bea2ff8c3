/** Requests to the HTTP server in the clock, which receives fonts and photos over the local network. */
import { http, type HttpResponse } from '../../platform/network/http';
import { HttpError } from '../../platform/network/HttpError';

/**
 * Parses the IP address that a clock reports, with dots or colons between the numbers. Returns `undefined` for anything
 * else: the app sends requests to this address, and the report could be forged.
 */
export function parseIpAddress(IP: unknown): string | undefined {
  const parts = typeof IP === 'string' ? IP.split(/[:.]/) : [];
  const isValid = parts.length === 4 && parts.every(part => /^\d{1,3}$/.test(part) && Number(part) <= 255);
  // `Number` removes leading zeros. A URL would treat a number with a leading zero as octal.
  return isValid ? parts.map(Number).join('.') : undefined;
}

/** Whether the clock's server responds within three seconds. Client errors such as 404 also count as a response. */
export const checkIpReachable = (ip: string): Promise<boolean> =>
  http.request({ url: `http://${ip}/`, timeout: 3000 }).then(
    ({ status }) => status >= 200 && status < 500,
    () => false,
  );

export const hasSuccessStatus = ({ status }: HttpResponse): boolean => status >= 200 && status < 300;

/** The codes of the kinds of files that the server receives. */
const uploadMethods = { font: 0, img: 2 };

/**
 * Uploads a file. `index` is the position of a font in its pack, or the album slot of a photo. `timeout` is in ms.
 */
export async function uploadToClock(
  ip: string,
  fileKind: keyof typeof uploadMethods,
  index: number,
  body: Uint8Array,
  timeout?: number,
): Promise<HttpResponse> {
  // Without an IP address, "upload" would become the host name of the URL.
  if (!ip) throw new HttpError('network');
  const url = `http://${ip}/upload?method=${uploadMethods[fileKind]}&index=${index}&name=${fileKind}`;
  return http.request({ url, body, headers: { 'Content-Type': 'application/octet-stream' }, timeout });
}

/** Reads the clock's error code from a response. 0 means success. Throws if the response isn't JSON. */
export function parseErrorCode(answer: HttpResponse): unknown {
  const { err } = Object(JSON.parse(answer.text())) as { err?: unknown };
  return err;
}

/** Loads the photo that the clock has stored in an album slot. */
export const loadSlotPhoto = (ip: string, slot: number): Promise<HttpResponse> =>
  http.request({ url: `http://${ip}/photo/${slot}.jpg` });
