/**
 * The part of a simulated device that all device families share: it receives messages, answers them in order and after
 * a short delay, and reports whether it is online.
 */
import type { DeviceEnvironment, SimulatedDevice, Transport } from '../types.mts';
import { createFirmwareHandlers } from './parts/firmwareHandlers.mts';
import { consumeLoss, type MessageLoss } from './parts/messageLoss.mts';
import { causes, createSwitchLog } from './parts/switchLog.mts';
import { parseMessage, type Message } from './parts/parseMessage.mts';
import { createWifiModule } from './parts/wifiModule.mts';

export type CommandHandler = (message: Message) => void;

/**
 * The handlers of a device's messages, by topic name: either one handler, or one for each `method` of the message. The
 * key "" is for messages without a method.
 *
 * The topic name is the topic without the device's MAC address: "APPWT" for `APPWT<mac>`, "APPWT_2" for the second
 * channel's topic `APPWT<mac>_2`, and "/findrhtemp" for `<mac>/findrhtemp`.
 */
export type MessageHandlers = Record<string, CommandHandler | Record<string, CommandHandler>>;

/** How the devices of one family behave. The function that creates this object also holds the device's state. */
export interface Behaviour {
  handlers: MessageHandlers;
  /** Reports the whole state. Also called when the device comes online. */
  reportStatus: () => void;
  /** Runs when a phone sends a handshake over the LAN. Without this, the device reports its status once. */
  onLanHandshake?: () => void;
  /**
   * The controller behind the Wi-Fi module, which has firmware of its own. `state` contains its model code at
   * `modelPosition`, and its firmware version at the next position. `report` sends a report that contains the version.
   * Without `report`, that is the status. `upgradeStages` chooses the codes that the device reports during an upgrade.
   */
  chip?: { state: unknown[]; modelPosition: number; upgradeStages: 'current' | 'older'; report?: () => void };
  /**
   * Reports the result of a firmware upgrade of the Wi-Fi module: 0 for success, or an error number. Without this, the
   * device reports the result on "returnupdate".
   */
  reportUpgradeResult?: (err: number) => void;
  /** Devices with a `reportUpgradeResult` don't report the progress of such an upgrade unless this is set. */
  reportsUpgradeProgress?: true;
  /** The device also reports its presence and the results of upgrades on topics that begin with its MAC address. */
  usesAddressFirstTopics?: true;
  /** Answers requests to the device's web server on the local network. */
  handleHttpRequest?: SimulatedDevice['handleHttpRequest'];
  /** Returns the files that are stored on the device, by name. */
  getStoredFiles?: SimulatedDevice['getFiles'];
  /**
   * Simulate events at the device itself, such as a pressed key or a lost sensor. Tests use their names as fields in
   * `POST /sandbox/device/<mac>`.
   */
  controls?: Record<string, (value: never) => void>;
}

export type BehaviourFactory = (device: Device) => Behaviour;

/** In ms. A device stops its repeated reports if the phone hasn't asked for them again within this time. */
export const REPORTING_TIMEOUT = 15_000;

export class Device implements SimulatedDevice {
  readonly mac: string;
  readonly role: string;
  readonly category: string;
  readonly record: SimulatedDevice['record'];
  silent = false;
  misses?: MessageLoss;
  losesAnswer?: MessageLoss;
  losesUpgradeFrom?: number;
  upgradeRestsAt: SimulatedDevice['upgradeRestsAt'];
  fail: SimulatedDevice['fail'];
  lan: SimulatedDevice['lan'];
  pairing: SimulatedDevice['pairing'];
  readonly handleHttpRequest: SimulatedDevice['handleHttpRequest'];
  readonly reportListeners: SimulatedDevice['reportListeners'] = new Set();
  readonly transportSenders: SimulatedDevice['transportSenders'] = {};
  /** The firmware version of the Wi-Fi module. */
  version: string;
  /**
   * Whether the Wi-Fi module's firmware is being upgraded. True until the upgrade fails or the module is online again.
   */
  isUpgrading = false;
  readonly wifiModule = createWifiModule(this);
  readonly switchLog = createSwitchLog(() => this.#online);
  readonly behaviour: Behaviour;
  /** The handlers that every device has. The ones of `behaviour` take precedence. */
  readonly #moduleHandlers: MessageHandlers;
  /** Functions that handle the received messages, in the order of their arrival. */
  readonly #pendingMessages: (() => void)[] = [];
  /** The reports that the device repeats every second, by transport. */
  readonly #repeatedReports = new Map<Transport, { sendReport: () => void; until: number; stop: () => void }>();
  /** The transport of the message that is being handled. */
  #currentTransport: Transport = 'broker';
  /** Epoch milliseconds. */
  #lastLanHandshake = 0;
  #online: boolean;

  constructor(
    readonly environment: DeviceEnvironment,
    readonly random: () => number,
    identity: Pick<SimulatedDevice, 'role' | 'category' | 'record'>,
    createBehaviour: BehaviourFactory,
    { online = true, version = 'V1.3.3' },
  ) {
    this.mac = identity.record.macAddress;
    this.role = identity.role;
    this.category = identity.category;
    this.record = identity.record;
    this.version = version;
    this.#online = online;
    this.behaviour = createBehaviour(this);
    const { handleHttpRequest } = this.behaviour;
    this.handleHttpRequest = handleHttpRequest && (request => (this.silent ? undefined : handleHttpRequest(request)));
    this.#moduleHandlers = {
      findisonline: () => this.reportPresence('returnisonline'),
      '/findisonline': () => this.reportPresence('/returnisonline'),
      findport: () => {
        if (this.lan) this.sendReport('returnport', this.lan);
      },
      ServerProducerToClient: createFirmwareHandlers(this),
      wifimodulewrite: this.wifiModule.handlers,
    };
    this.#publishPresence();
  }

  get online() {
    return this.#online;
  }

  set online(online) {
    const cameOnline = online && !this.#online;
    this.#online = online;
    this.#publishPresence();
    if (cameOnline) this.environment.runAfter(this.#getRandomDelay(), this.behaviour.reportStatus);
  }

  receive(topic: string, text: string, transport: Transport = 'broker') {
    const isDirect = transport !== 'broker';
    const canReceive = this.#online || isDirect;
    if (!canReceive || !topic.includes(this.mac)) return false;
    const topicName = topic.replace(this.mac, '');
    const message = parseMessage(text || '{}');
    if (!message) return false;
    const handler =
      findHandler(this.behaviour.handlers, topicName, message) ?? findHandler(this.#moduleHandlers, topicName, message);
    if (!handler) return false;
    const names = [topicName, message['method']];
    if (consumeLoss(this.misses, names)) return true;
    const isAnswerLost = consumeLoss(this.losesAnswer, names);
    const cause = message['source'] === 'timer' ? causes.timer : causes.app;
    const handleMessage = () => {
      if (isAnswerLost) this.runSilently(() => handler(message));
      else handler(message);
    };
    // The delays are random. The one that ends first handles the oldest message, so that messages stay in order.
    this.#pendingMessages.push(() => {
      // The device may have gone offline during the delay.
      if (!this.#online && !isDirect) return;
      this.#runWithTransport(transport, () => this.switchLog.runWithCause(cause, handleMessage));
    });
    this.environment.runAfter(this.#getRandomDelay(), () => this.#pendingMessages.shift()!());
    return true;
  }

  onLanHandshake() {
    // The app answers every datagram from an unexpected address with a handshake. If the device answered each of them,
    // this would never end.
    if (Date.now() - this.#lastLanHandshake < 900) return;
    this.#lastLanHandshake = Date.now();
    this.#runWithTransport('lan', this.behaviour.onLanHandshake ?? this.behaviour.reportStatus);
  }

  stopRepeatingReports(transport: Transport) {
    this.#repeatedReports.get(transport)?.stop();
    this.#repeatedReports.delete(transport);
  }

  /** Replies that are sent during the callback use this transport. */
  #runWithTransport(transport: Transport, callback: () => void) {
    this.#currentTransport = transport;
    try {
      callback();
    } finally {
      this.#currentTransport = 'broker';
    }
  }

  /** Everything that the device sends during the callback is lost. */
  runSilently(callback: () => void) {
    const { silent } = this;
    this.silent = true;
    try {
      callback();
    } finally {
      this.silent = silent;
    }
  }

  /** Only for message handlers. Sends the report as it is, and only over the transport of the message being handled. */
  reply(report: object | string, topicName = 'PROWT') {
    if (this.silent) return;
    const text = typeof report === 'string' ? report : JSON.stringify(report);
    if (this.#currentTransport !== 'broker') this.transportSenders[this.#currentTransport]?.(text);
    else if (this.#online) this.#publish(topicName, text, false);
  }

  /**
   * Only for message handlers. Sends this report now and then every second, over the transport of the message being
   * handled. Over Bluetooth, this goes on until the phone disconnects. Over other transports, it ends after
   * `REPORTING_TIMEOUT`. Another call in the meantime replaces the report and restarts the timeout, but sends nothing
   * immediately.
   */
  reportEverySecond(report: () => object | undefined) {
    const transport = this.#currentTransport;
    const until = transport === 'bluetooth' ? Infinity : Date.now() + REPORTING_TIMEOUT;
    const sendReport = () => {
      const currentReport = report();
      if (currentReport) this.reply(currentReport);
    };
    const runningReport = this.#repeatedReports.get(transport);
    const stop = runningReport?.stop ?? this.environment.runEvery(1000, () => this.#sendRepeatedReport(transport));
    this.#repeatedReports.set(transport, { sendReport, until, stop });
    if (!runningReport) sendReport();
  }

  #sendRepeatedReport(transport: Transport) {
    const { sendReport, until } = this.#repeatedReports.get(transport)!;
    if (Date.now() < until) this.#runWithTransport(transport, sendReport);
    else this.stopRepeatingReports(transport);
  }

  /** Calls `callback` about every `ms`, and reports the status if that changed `state`. */
  updateRegularly(state: unknown, callback: () => void, ms = 4000) {
    this.environment.runEvery(ms - 500 + this.random() * 1000, () => {
      const before = JSON.stringify(state);
      callback();
      if (JSON.stringify(state) !== before) this.behaviour.reportStatus();
    });
  }

  /** Sends a report that begins with the device's `MAC`. */
  sendReport(topicName: string, fields: object, retain = false) {
    this.sendRawReport(topicName, { MAC: this.#getTopicAddress(topicName), ...fields }, retain);
  }

  /** Sends a report without adding the device's `MAC`. A string is sent unchanged. */
  sendRawReport(topicName: string, report: object | string, retain = false) {
    this.switchLog.logChanges();
    if (this.silent) return;
    const text = typeof report === 'string' ? report : JSON.stringify(report);
    // The listeners only get status reports, not the ones about the device's presence or its Wi-Fi module.
    if (topicName === 'PROWT' || topicName === 'PowerRead') for (const listener of this.reportListeners) listener(text);
    if (this.#online) this.#publish(topicName, text, retain);
  }

  reportStatus() {
    this.behaviour.reportStatus();
  }

  getFiles() {
    return this.behaviour.getStoredFiles?.() ?? {};
  }

  applyControl(name: string, value: unknown) {
    const { controls = {} } = this.behaviour;
    if (!Object.hasOwn(controls, name)) throw new Error(`a ${this.role} has no control "${name}"`);
    this.switchLog.runWithCause(causes.key, () => controls[name]!(value as never));
  }

  /** Returns the MAC address. If the topic name belongs to a channel, `_` and its number follow. */
  #getTopicAddress(topicName: string) {
    const [, channel] = topicName.split('_');
    return channel ? `${this.mac}_${channel}` : this.mac;
  }

  #publish(topicName: string, text: string, retain: boolean) {
    const name = topicName.split('_')[0]!;
    const address = this.#getTopicAddress(topicName);
    const topic = topicName.startsWith('/') ? address + name : name + address;
    this.environment.publish(topic, text, retain);
  }

  /** Replies to the query whether the device is online. */
  reportPresence(topicName: string) {
    this.sendReport(topicName, { isOnLine: true, version: this.version });
  }

  /**
   * Publishes whether the device is online. The broker does this for a device that connects or disconnects, so it also
   * happens while the device is `silent`.
   */
  #publishPresence() {
    const presence = { MAC: this.mac, isOnLine: this.#online, version: this.version };
    this.#publish('returnisonline', JSON.stringify(presence), true);
    if (this.behaviour.usesAddressFirstTopics) this.#publish('/returnisonline', JSON.stringify(presence), true);
  }

  #getRandomDelay() {
    return 50 + this.random() * 150;
  }
}

function findHandler(handlers: MessageHandlers, topicName: string, message: Message) {
  const handler = Object.hasOwn(handlers, topicName) ? handlers[topicName] : undefined;
  if (typeof handler !== 'object') return handler;
  const { method = '' } = message;
  return typeof method === 'string' && Object.hasOwn(handler, method) ? handler[method] : undefined;
}
