/** What the pieces of the sandbox know of each other. */
import type { DeviceRecord } from '../src/devices/record.ts';
import type { PaymentRequest } from '../src/platform/phoneWire.ts';
import type { Clock } from './clock.mts';
import type { Loss } from './devices/parts/loss.mts';

/** What the cloud lends to a virtual device. */
export interface DeviceEnvironment extends Clock {
  /** The device says a text on the broker; quality of service 1. */
  publish(topic: string, text: string, retain?: boolean): void;
}

/** How a text reaches a device. */
export type Transport = 'broker' | 'bluetooth' | 'lan';

/** A request to a module's own small web server, and its answer. */
export interface HttpRequest {
  method: string;
  url: URL;
  type: string | undefined;
  body: Buffer;
}
export interface HttpResponse {
  status: number;
  body: Buffer | string;
}

/** What the back end holds between two accounts' weather clocks; both clocks have the same record. */
export interface Pairing {
  id: string;
  applicant: VirtualDevice;
  recipient: VirtualDevice;
  status: 'pending' | 'accepted' | 'refused';
}

/** One entry of a device's operation log; `add` is a supply's address on its bus. */
export interface SwitchLogEntry {
  /** Epoch milliseconds. */
  time: number;
  tp: number;
  cz: number;
  channel?: string;
  add?: number;
}

/** One module on the desk. Its family decides what it hears and says. */
export interface VirtualDevice {
  readonly mac: string;
  /** The role it was seeded for, in plain words ("relay", "offline controller", "thermostat, second generation"). */
  readonly role: string;
  /** What the back end hands out of it, less the fields that belong to a binding (businessId, share, shareUserPhone). */
  readonly record: Omit<DeviceRecord, 'businessId' | 'share' | 'shareUserPhone'>;
  /** In which seeded category the main account finds it; empty for a new one, which nobody has yet. */
  readonly category: string;
  /** Off: it hears nothing, and the cloud answers "isOnLine": false for it. Setting it makes the device say so. */
  online: boolean;
  /** On: it hears, acts and says nothing. */
  silent: boolean;
  /** What it does not hear, though the broker has taken it. */
  misses?: Loss;
  /** What it hears and does, while the answer is lost. What it says later, and by itself, arrives. */
  losesAnswer?: Loss;
  /** The next firmware upgrade ends at this stage (the report's `code`) with this error number; it uses this up. */
  fail?: { stage: number; err: number };
  /** From this stage on nobody hears of the next upgrade, nor of its result. It goes on all the same, and uses this up. */
  losesUpgradeFrom?: number;
  /** Its upgrades stand still at this stage, and at this percentage in tenths if one is given. */
  upgradeRestsAt?: { stage: number; percent?: number };
  /** Its place on the phone's local network, if it has one. The device tells it on the broker when asked. */
  lan?: { IP: string; PORT: number };
  /** Those who get its reports also while it is offline: linked to it over Bluetooth or the local network, or logging. */
  readonly reportListeners: Set<(report: string) => void>;
  /** Where that goes which it says over Bluetooth alone, or over the local network alone. */
  readonly transportSenders: Partial<Record<Transport, (text: string) => void>>;
  /**
   * Every text that a client publishes, with the topic as sent; the device picks its own and ignores the rest. It
   * hears what comes by another way than the broker also while it is offline. False: the text means nothing to it.
   */
  receive(topic: string, text: string, transport?: Transport): boolean;
  /** A phone on the local network calls for its reports. */
  onLanHandshake(): void;
  /** The link over this way is a new one: what was asked for over the last one is forgotten. */
  resetTransport(transport: Transport): void;
  pairing?: Pairing;
  /** Its own web server, if it has one. A silent module takes the request and gives nothing. */
  readonly handleHttpRequest?: (request: HttpRequest) => HttpResponse | undefined;
  /** The files that it keeps, by name. */
  files(): Record<string, Buffer>;
  /** What it has switched since the desk was opened, oldest first. */
  readonly switchLog: { entries: SwitchLogEntry[] };
  /** Lets it report its whole state. */
  reportState(): void;
  /** Something happens at the device itself. Throws when its family knows no such thing. */
  applyControl(name: string, value: unknown): void;
}

/** One of those that `GET /sandbox/devices` tells of. */
export interface SandboxDevice extends Pick<VirtualDevice, 'mac' | 'role' | 'category' | 'online'> {
  /** As the main account has it, fit for a screen. What is not in its hands has an empty `businessId`. */
  record: DeviceRecord;
}

/** What WeChat Pay and the ad network report to the back end. */
export interface Partners {
  /** False when the back end has no such unpaid order. */
  confirmPayment(request: PaymentRequest): boolean;
  onVideoWatched(userId: string, extra: string): void;
}

/** Everything that the seeded desk holds; called at each reset. `load` relays fill one more category. */
export type SeedDevices = (environment: DeviceEnvironment, loadRelayCount: number) => VirtualDevice[];
