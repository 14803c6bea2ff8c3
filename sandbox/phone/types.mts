/** Types that the parts of the simulated phone share. */
import type { PhoneCalls, PhoneEvents } from '../../src/platform/phoneProtocol.ts';
import type { ResponseOverride } from '../cloud/RequestInterceptor.mts';
import type { DeviceEnvironment, PartnerCallbacks, SimulatedDevice } from '../types.mts';

/** The parts of the sandbox that the simulated phone uses. */
export interface PhoneContext {
  /** Adds an entry to the log that `GET /sandbox/log` returns. */
  log(entry: object): void;
  devices: SimulatedDevice[];
  /** Without this, payments are refused, and the user gets no credits for videos. */
  partners?: PartnerCallbacks;
  environment: DeviceEnvironment;
  /** Whether an account has added this device. */
  isRegistered(device: SimulatedDevice): boolean;
  /**
   * Returns the response with which a test replaces the normal response to a request, or `undefined` if there is none.
   * `address` is the path with the query string.
   */
  takeOverride(path: string, address: string): ResponseOverride | undefined;
}

/** The functions that handle the app's calls of one kind, such as all calls that begin with "ble.". */
export type CallHandlers<Kind extends string> = {
  [C in Extract<keyof PhoneCalls, `${Kind}.${string}`>]: (
    args: PhoneCalls[C][0],
  ) => PhoneCalls[C][1] | Promise<PhoneCalls[C][1]>;
};

/** Sends an event to one browser tab. */
export type SendEvent = <E extends keyof PhoneEvents>(event: E, data: PhoneEvents[E]) => void;

/**
 * Starts the firmware of a Bluetooth module. `send` sends a notification to the phone. The returned function handles
 * the bytes that the phone writes.
 */
export type ModuleFirmware = (send: (bytes: Buffer) => void) => (bytes: Buffer) => void;
