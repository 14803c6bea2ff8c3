/** The types that several folders of the sandbox share. */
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

/** The pairing of two accounts' weather clocks, or the request for it. Both clocks refer to the same object. */
export interface ClockPairing {
  id: string;
  applicant: SimulatedDevice;
  recipient: SimulatedDevice;
  status: 'pending' | 'accepted' | 'refused';
}

/** An entry in the log of a device's switched outputs. `devices/parts/switchLog.mts` lists the numbers. */
export interface SwitchLogEntry {
  /** Epoch milliseconds. */
  time: number;
  /** What made the device switch, such as a timer. */
  tp: number;
  /** What the device did, such as switching a relay on. */
  cz: number;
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
   * The category that contains the device when the sandbox starts. Empty for a new device, which is in no account yet.
   */
  readonly category: string;
  /** Whether the device is connected to the broker. Setting this also publishes the new value. */
  online: boolean;
  /** Whether the device sends nothing. It still receives commands and carries them out. */
  silent: boolean;
  /** The messages that the device doesn't receive, though the broker has accepted them. */
  misses?: MessageLoss;
  /** The commands that the device carries out, but whose reply is lost. Its later reports arrive. */
  losesAnswer?: MessageLoss;
  /** Makes the next firmware upgrade fail at this stage (the `code` of its reports) with this error number. */
  fail?: { stage: number; err: number };
  /** From this stage on, the reports of the next firmware upgrade are lost. The upgrade itself continues. */
  losesUpgradeFrom?: number;
  /** Firmware upgrades pause at this stage while this is set. `percent` counts in steps of 10 %: 4 means 40 %. */
  upgradeRestsAt?: { stage: number; percent?: number };
  /**
   * The address on the phone's local network, if the device is there. The device reports it on the broker when queried.
   */
  lan?: { IP: string; PORT: number };
  /** Get every status report, even while the device is disconnected from the broker. */
  readonly reportListeners: Set<(report: string) => void>;
  /** Send a text over Bluetooth only, or over the local network only. Missing while there is no such connection. */
  readonly transportSenders: Partial<Record<Transport, (text: string) => void>>;
  /**
   * Handles a message. Every device gets all published messages, and ignores those for other devices. While it is
   * offline, it only handles messages over Bluetooth and the local network. Returns false for an ignored message.
   */
  receive(topic: string, text: string, transport?: Transport): boolean;
  /** Runs when a phone on the local network sends its handshake, to which the device replies with reports. */
  onLanHandshake(): void;
  /** Stops the repeated reports that a phone has requested over this transport. */
  stopRepeatingReports(transport: Transport): void;
  /** Only for weather clocks: the pairing with another user's clock, or the request for it. */
  pairing?: ClockPairing;
  /** The device's web server, if it has one. Returns `undefined` if there is no response. */
  readonly handleHttpRequest?: (request: HttpRequest) => HttpResponse | undefined;
  /** The files that are stored on the device, by name. */
  getFiles(): Record<string, Buffer>;
  /** What the device has switched since the sandbox was started or reset, oldest first. */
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

/** Notifications that the back end gets from WeChat Pay and from the ad network. */
export interface PartnerCallbacks {
  /** Returns false if the back end has no such unpaid order. */
  confirmPayment(request: PaymentRequest): boolean;
  onVideoWatched(userId: string, extra: string): void;
}

/** Creates the devices of a new sandbox. `loadRelayCount` adds a category with this many relays. */
export type SeedDevices = (environment: DeviceEnvironment, loadRelayCount: number) => SimulatedDevice[];
