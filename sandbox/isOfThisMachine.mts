/** The sandbox knows the passwords that were typed: a foreign page in the same browser must not reach it. */
const loopbackPattern = /^(127\.0\.0\.1|\[::1\]|([\w-]+\.)*localhost)(:\d+)?$/i;

/** The host counts too: a foreign name can be made to lead here, and its pages then need to name no origin. */
export const isOfThisMachine = ({ host = '', origin }: { host?: string; origin?: string }): boolean =>
  loopbackPattern.test(host) && (origin === undefined || loopbackPattern.test(origin.replace(/^https?:\/\//, '')));
