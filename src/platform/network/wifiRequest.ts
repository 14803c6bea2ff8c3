/**
 * Android grants the app one request for a network at a time: to join one, which also binds the app's traffic, or to bind
 * to whichever Wi-Fi is there. Each new one gives up the one before, so this decides when a new one may be made.
 */
export interface WifiRequests {
  /** Joins a network. Does nothing while the traffic is bound: that would cut an exchange under way. */
  join(ssid: string, password: string | null): Promise<unknown>;
  /** Sends all traffic over the Wi-Fi, also one without internet, until `leave`. A joined network stays. */
  bind(): Promise<unknown>;
  /** Ends the binding, and leaves a network that `join` has joined. */
  leave(): Promise<unknown>;
}

export function oneRequestAtATime(system: WifiRequests): WifiRequests & {
  /** Clears what an earlier join has left, unless the traffic is bound. */
  forget(): Promise<unknown>;
} {
  let joined: Promise<unknown> | undefined;
  let bound: Promise<unknown> | undefined;

  function leave() {
    joined = bound = undefined;
    return system.leave();
  }

  return {
    leave,
    forget: async () => (bound ? undefined : leave()),
    join: async (ssid, password) => (bound ? undefined : (joined = system.join(ssid, password))),
    bind() {
      if (bound) return bound;
      const binding: Promise<unknown> = (
        joined?.catch(() => (bound === binding ? system.bind() : Promise.reject(new Error('given up')))) ??
        system.bind()
      ).catch((error: unknown) => {
        if (bound === binding) bound = undefined;
        throw error;
      });
      return (bound = binding);
    },
  };
}
