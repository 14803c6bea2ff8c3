/** What the pieces of the phone know of each other. */
import type { PhoneCalls, PhoneEvents } from '../../src/platform/phoneWire.ts';
import type { AnswerOverride } from '../cloud/Requests.mts';
import type { DeviceEnvironment, Partners, VirtualDevice } from '../types.mts';

/** What the phone is lent: the log of all that reaches its radios, and the account's devices. */
export interface PhoneSurroundings {
  log(entry: object): void;
  devices: VirtualDevice[];
  /** Without it no payment is taken and no video earns anything. */
  partners?: Partners;
  environment: DeviceEnvironment;
  /** Whether an account holds this device. */
  isRegistered(device: VirtualDevice): boolean;
  /** Uses up what a test has ordered as the next answer of this path, if anything. */
  takeOverride(path: string, address: string): AnswerOverride | undefined;
}

/** The answers to all calls whose name begins so. */
export type Answers<Kind extends string> = {
  [C in Extract<keyof PhoneCalls, `${Kind}.${string}`>]: (
    args: PhoneCalls[C][0],
  ) => PhoneCalls[C][1] | Promise<PhoneCalls[C][1]>;
};

/** Tells one tab of an event. */
export type SendEvent = <E extends keyof PhoneEvents>(event: E, data: PhoneEvents[E]) => void;

/** A Bluetooth module's inner life: it gets a way to speak, and gives what it does with what it hears. */
export type ModuleFirmware = (send: (bytes: Buffer) => void) => (bytes: Buffer) => void;
