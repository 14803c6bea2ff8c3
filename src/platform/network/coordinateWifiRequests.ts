/**
 * Requests for a Wi-Fi network. Android keeps only one request per app: either to join a network, which also sends the
 * app's traffic there, or to bind the traffic to the current Wi-Fi. A new request cancels the previous one.
 */
export interface WifiRequests {
  /** Joins a network and sends all traffic there. */
  join(ssid: string, password: string | null): Promise<unknown>;
  /** Sends all traffic over the current Wi-Fi, even if it has no internet access, until `leave`. */
  bindToWifi(): Promise<unknown>;
  /** Ends the binding, and leaves a network that `join` joined. */
  leave(): Promise<unknown>;
}

/**
 * Wraps the phone's functions so that a new request never cancels one that is still needed. `bindToWifi` keeps a
 * network that `join` has joined. While the traffic is bound, `join` does nothing, because it would interrupt the data
 * exchange with a module.
 */
export function coordinateWifiRequests(phone: WifiRequests): WifiRequests & {
  /** Leaves a network that an earlier `join` joined. Does nothing while the traffic is bound. */
  leaveUnlessBound(): Promise<unknown>;
  /** Like `leave`, but does nothing if there was another request since the last `leave`. */
  leaveUnlessRequested(): Promise<unknown>;
} {
  let joinRequest: Promise<unknown> | undefined;
  let bindRequest: Promise<unknown> | undefined;

  function leave() {
    // The phone cancels both requests, even if they are still running.
    joinRequest = undefined;
    bindRequest = undefined;
    return phone.leave();
  }

  return {
    leave,
    leaveUnlessBound: async () => (bindRequest ? undefined : leave()),
    leaveUnlessRequested: async () => (joinRequest || bindRequest ? undefined : leave()),
    async join(ssid, password) {
      if (bindRequest) return undefined;
      joinRequest = phone.join(ssid, password);
      return joinRequest;
    },
    bindToWifi() {
      if (bindRequest) return bindRequest;
      const bindAfterFailedJoin = () => {
        const isStillWanted = bindRequest === newRequest;
        return isStillWanted ? phone.bindToWifi() : Promise.reject(new Error('given up'));
      };
      const binding = joinRequest ? joinRequest.catch(bindAfterFailedJoin) : phone.bindToWifi();
      const newRequest: Promise<unknown> = binding.catch((error: unknown) => {
        if (bindRequest === newRequest) bindRequest = undefined;
        throw error;
      });
      bindRequest = newRequest;
      return newRequest;
    },
  };
}
