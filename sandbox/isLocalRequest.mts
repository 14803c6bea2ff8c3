/** Host names that always mean this machine, with or without a port. */
const loopbackPattern = /^(127\.0\.0\.1|\[::1\]|([\w-]+\.)*localhost)(:\d+)?$/i;

/**
 * Returns whether a request comes from a page that this machine serves, or from a program on this machine. The sandbox
 * logs passwords, so other websites that are open in the same browser must not have access to it.
 *
 * Checking only the `Origin` header isn't enough. An attacker can make a domain name point to this machine. Requests
 * from a page of that domain may have no `Origin` header, but their `Host` header contains the domain name.
 */
export function isLocalRequest({ host = '', origin }: { host?: string; origin?: string }) {
  const isOriginLocal = origin === undefined || loopbackPattern.test(origin.replace(/^https?:\/\//, ''));
  return isOriginLocal && loopbackPattern.test(host);
}
