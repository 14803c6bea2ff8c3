/** The phone's side of the socket, as types: what it answers and how it tells. */
import type { PhoneCalls, PhoneEvents } from '../../src/platform/phoneWire.ts';

/** The answers to all calls whose name begins so. */
export type Answers<Kind extends string> = {
  [C in Extract<keyof PhoneCalls, `${Kind}.${string}`>]: (
    args: PhoneCalls[C][0],
  ) => PhoneCalls[C][1] | Promise<PhoneCalls[C][1]>;
};

export type Tell = <E extends keyof PhoneEvents>(event: E, data: PhoneEvents[E]) => void;
