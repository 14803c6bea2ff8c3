/** Types that the parts of the simulated phone share. */
import type { PhoneCalls, PhoneEvents } from '../../src/platform/phoneProtocol.ts';
import type { ResponseOverride } from '../cloud/RequestInterceptor.mts';
import type { DeviceEnvironment, PartnerCallbacks, SimulatedDevice } from '../types.mts';

/** The parts of the sandbox that the simulated phone uses. */
export interface PhoneContext {
  /** Adds an entry to the log that `GET /sandbox/log` returns. */
  log(entry: object): void;
  devices: SimulatedDevice[];
  /** If missing, payments are refused and videos earn no credits. */
  partners?: PartnerCallbacks;
  environment: DeviceEnvironment;
  /** Whether an account has added this device. */
  isRegistered(device: SimulatedDevice): boolean;
  /** Returns the override that a test has set with `POST /sandbox/answer` for this path, and counts it as used. */
  takeOverride(path: string, address: string): ResponseOverride | undefined;
}

/** The functions that answer the app's calls of one kind, for example all `ble.…` calls. */
export type CallHandlers<Kind extends string> = {
  [C in Extract<keyof PhoneCalls, `${Kind}.${string}`>]: (
    args: PhoneCalls[C][0],
  ) => PhoneCalls[C][1] | Promise<PhoneCalls[C][1]>;
};

/** Sends an event to one browser tab. */
export type SendEvent = <E extends keyof PhoneEvents>(event: E, data: PhoneEvents[E]) => void;

/**
 * Starts a Bluetooth module. `send` notifies the phone. The returned function handles the bytes that the phone writes.
 */
export type ModuleFirmware = (send: (bytes: Buffer) => void) => (bytes: Buffer) => void;
