/** The sandbox knows the passwords that were typed: a foreign page in the same browser must not reach it. */
const loopback = /^(127\.0\.0\.1|\[::1\]|([\w-]+\.)*localhost)(:\d+)?$/i;

/** The host counts too: a foreign name can be made to lead here, and its pages then need to name no origin. */
export const isOfThisMachine = ({ host = '', origin }: { host?: string; origin?: string }): boolean =>
  loopback.test(host) && (origin === undefined || loopback.test(origin.replace(/^https?:\/\//, '')));
