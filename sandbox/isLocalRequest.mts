/** A host name that always means this machine, with or without a port. */
const loopbackPattern = /^(127\.0\.0\.1|\[::1\]|([\w-]+\.)*localhost)(:\d+)?$/i;

/**
 * Whether a request comes from a page of this machine. The sandbox knows typed passwords, so other websites that are open
 * in the same browser must not reach it. The origin alone isn't enough: an attacker can point a domain at this machine, and
 * requests from its pages then have no `Origin` header.
 */
export function isLocalRequest({ host = '', origin }: { host?: string; origin?: string }) {
  const isOriginLocal = origin === undefined || loopbackPattern.test(origin.replace(/^https?:\/\//, ''));
  return isOriginLocal && loopbackPattern.test(host);
}
