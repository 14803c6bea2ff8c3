/** The clock's own small server on the local network, which takes fonts and photos. */
import { http, type HttpAnswer } from '../../platform/network/http';
import { HttpError } from '../../platform/network/HttpError';

/** Anybody can answer for a clock, and what it says becomes a host: nothing but an address will do. */
export function parseIpAddress(IP: unknown): string | undefined {
  const parts = typeof IP === 'string' ? IP.split(/[:.]/) : [];
  const isValid = parts.length === 4 && parts.every(part => /^\d{1,3}$/.test(part) && Number(part) <= 255);
  // With a leading zero a number would be read as octal.
  return isValid ? parts.map(Number).join('.') : undefined;
}

export const checkIpReachable = (ip: string): Promise<boolean> =>
  http.request({ url: `http://${ip}/`, timeout: 3000 }).then(
    ({ status }) => status >= 200 && status < 500,
    () => false,
  );

export const isSuccess = ({ status }: HttpAnswer): boolean => status >= 200 && status < 300;

const uploadMethods = { font: 0, img: 2 };

export async function uploadToClock(
  ip: string,
  name: keyof typeof uploadMethods,
  index: number,
  body: Uint8Array,
  timeout?: number,
): Promise<HttpAnswer> {
  // Without a host the path's first word would be taken for one.
  if (!ip) throw new HttpError('network');
  const url = `http://${ip}/upload?method=${uploadMethods[name]}&index=${index}&name=${name}`;
  return http.request({ url, body, headers: { 'Content-Type': 'application/octet-stream' }, timeout });
}

/** Fails where the answer is no JSON. */
export const parseErr = (answer: HttpAnswer): unknown => (Object(JSON.parse(answer.text())) as { err?: unknown }).err;

export const loadSlotPhoto = (ip: string, slot: number): Promise<HttpAnswer> =>
  http.request({ url: `http://${ip}/photo/${slot}.jpg` });
