/** Host names that always mean this machine. */
const loopbackPattern = /^(127\.0\.0\.1|\[::1\]|([\w-]+\.)*localhost)$/i;

/**
 * Returns whether a request comes from a page that this machine serves, or from a program on this machine. The sandbox
 * logs passwords, so other websites that are open in the same browser must not have access to it.
 *
 * Checking only the `Origin` header isn't enough. An attacker can make a domain name point to this machine. Requests
 * from a page of that domain may have no `Origin` header, but their `Host` header contains the domain name.
 *
 * `lanAddresses` are the IP addresses of this machine at which phones may use the sandbox.
 */
export function isLocalRequest(
  { host = '', origin }: { host?: string; origin?: string },
  lanAddresses: readonly string[] = [],
) {
  const isThisMachine = (address: string) => {
    const hostName = address.replace(/:\d+$/, '');
    return loopbackPattern.test(hostName) || lanAddresses.includes(hostName);
  };
  return isThisMachine(host) && (origin === undefined || isThisMachine(origin.replace(/^https?:\/\//, '')));
}
