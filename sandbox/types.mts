/** Types that several folders of the sandbox use. */
import type { DeviceRecord } from '../src/devices/record.ts';
import type { PaymentRequest } from '../src/platform/phoneProtocol.ts';
import type { Clock } from './clock.mts';
import type { MessageLoss } from './devices/parts/messageLoss.mts';

/** What a simulated device needs from the sandbox: the clock and the broker. */
export interface DeviceEnvironment extends Clock {
  /** Publishes a message to the broker, with quality of service 1. */
  publish(topic: string, text: string, retain?: boolean): void;
}

/** How a message reaches a device. */
export type Transport = 'broker' | 'bluetooth' | 'lan';

/** A request to the web server that some devices run. */
export interface HttpRequest {
  method: string;
  url: URL;
  /** The `Content-Type` header. */
  type: string | undefined;
  body: Buffer;
}
export interface HttpResponse {
  status: number;
  body: Buffer | string;
}

/**
 * A pairing of two weather clocks that belong to different users, or a request for a pairing. Both clocks refer to the
 * same object.
 */
export interface ClockPairing {
  id: string;
  /** The clock from which the request was sent. */
  applicant: SimulatedDevice;
  /** The clock on which the other user accepts or refuses the request. */
  recipient: SimulatedDevice;
  status: 'pending' | 'accepted' | 'refused';
}

/** An entry in a device's operation log. `devices/parts/switchLog.mts` lists the codes for `tp` and `cz`. */
export interface SwitchLogEntry {
  /** When the device performed the action, in epoch milliseconds. */
  time: number;
  /** The code of the cause, such as a timer. */
  tp: number;
  /** The code of the action, such as switching a relay on. */
  cz: number;
  /** The number of the channel that switched. Missing for a device with only one channel. */
  channel?: string;
  /** The bus address of the power supply that switched. */
  add?: number;
}

/** A simulated device. Its family defines which messages it understands and what it reports. */
export interface SimulatedDevice {
  readonly mac: string;
  /** The kind of device in plain words, such as "relay" or "thermostat, second generation". */
  readonly role: string;
  /** The device record that the back end returns, without the fields that differ between accounts. */
  readonly record: Omit<DeviceRecord, 'businessId' | 'share' | 'shareUserPhone'>;
  /**
   * The name of the device's category when the sandbox starts. Empty for a new device, which isn't in any account yet.
   */
  readonly category: string;
  /** Whether the device is connected to the broker. Each new value is published, so that the app notices the change. */
  online: boolean;
  /** While this is true, the device sends nothing. It still receives commands and carries them out. */
  silent: boolean;
  /** Messages to the device that get lost on their way. The device never receives them. */
  misses?: MessageLoss;
  /**
   * Commands that the device carries out, but whose replies get lost. Reports that the device sends later do arrive.
   */
  losesAnswer?: MessageLoss;
  /**
   * Makes the next firmware upgrade fail. `stage` is the stage at which the upgrade fails, and `err` is the error
   * number that the device reports.
   */
  fail?: { stage: number; err: number };
  /** The next firmware upgrade continues to the end, but the device's reports about it get lost from this stage on. */
  losesUpgradeFrom?: number;
  /**
   * While this is set, firmware upgrades pause at this stage. `percent` is the progress in steps of 10 %: 4 means 40 %.
   */
  upgradeRestsAt?: { stage: number; percent?: number };
  /**
   * The device's address on the phone's local network. `undefined` if the device isn't in that network. The app asks
   * the device for the address over the broker.
   */
  lan?: { IP: string; PORT: number };
  /**
   * Functions that run for every status report of the device, even while the device is disconnected from the broker.
   */
  readonly reportListeners: Set<(report: string) => void>;
  /**
   * Functions that send a text from the device to the phone, by transport. Only for Bluetooth and the local network,
   * and only if the phone can reach the device over that transport.
   */
  readonly transportSenders: Partial<Record<Transport, (text: string) => void>>;
  /**
   * Handles a message. Returns false if the device ignores the message. Every device gets all messages from the broker,
   * and ignores those for other devices. An offline device ignores all messages from the broker, but still handles
   * messages over Bluetooth and the local network.
   */
  receive(topic: string, text: string, transport?: Transport): boolean;
  /** Runs when a phone on the local network sends a handshake. The device replies with reports. */
  onLanHandshake(): void;
  /** Stops the reports that the device repeats every second because a phone has requested them over this transport. */
  stopRepeatingReports(transport: Transport): void;
  /**
   * Only for weather clocks: the pairing with another user's clock. It can be a request that is pending or was refused.
   */
  pairing?: ClockPairing;
  /**
   * Handles a request to the device's web server. Returns `undefined` if the device doesn't respond. Missing if the
   * device has no web server.
   */
  readonly handleHttpRequest?: (request: HttpRequest) => HttpResponse | undefined;
  /** The files that are stored on the device, by name. */
  getFiles(): Record<string, Buffer>;
  /** The device's operation log since the sandbox was started or reset, oldest entry first. */
  readonly switchLog: { entries: SwitchLogEntry[] };
  /** Sends the full status. */
  reportStatus(): void;
  /** Simulates an event at the device, such as a pressed key. Throws if the family doesn't support it. */
  applyControl(name: string, value: unknown): void;
}

/** A device in the response of `GET /sandbox/devices`. */
export interface SandboxDevice extends Pick<SimulatedDevice, 'mac' | 'role' | 'category' | 'online'> {
  /** The device record as the main account gets it. `businessId` is empty if that account doesn't have the device. */
  record: DeviceRecord;
}

/** Functions that WeChat Pay and the ad network call to notify the back end. */
export interface PartnerCallbacks {
  /** Adds the credits that the user has paid for. Returns false if no unpaid order matches the request. */
  confirmPayment(request: PaymentRequest): boolean;
  onVideoWatched(userId: string, extra: string): void;
}

/** Creates the devices of a new sandbox. `loadRelayCount` is the number of additional relays for load tests. */
export type SeedDevices = (environment: DeviceEnvironment, loadRelayCount: number) => SimulatedDevice[];
