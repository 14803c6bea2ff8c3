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

export function oneRequestAtATime(phone: WifiRequests): WifiRequests & {
  /** Clears what an earlier join has left, unless the traffic is bound. */
  forget(): Promise<unknown>;
} {
  let joinRequest: Promise<unknown> | undefined;
  let bindRequest: Promise<unknown> | undefined;

  function leave() {
    joinRequest = bindRequest = undefined;
    return phone.leave();
  }

  return {
    leave,
    forget: async () => (bindRequest ? undefined : leave()),
    join: async (ssid, password) => (bindRequest ? undefined : (joinRequest = phone.join(ssid, password))),
    bind() {
      if (bindRequest) return bindRequest;
      const newRequest: Promise<unknown> = (
        joinRequest?.catch(() => (bindRequest === newRequest ? phone.bind() : Promise.reject(new Error('given up')))) ??
        phone.bind()
      ).catch((error: unknown) => {
        if (bindRequest === newRequest) bindRequest = undefined;
        throw error;
      });
      return (bindRequest = newRequest);
    },
  };
}
