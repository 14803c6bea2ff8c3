/**
 * The base of all simulated devices. A device receives messages, answers them in order after a short delay, and reports
 * whether it is online.
 */
import type { DeviceEnvironment, SimulatedDevice, Transport } from '../types.mts';
import { createFirmwareHandlers } from './parts/firmwareHandlers.mts';
import { consumeMessageLoss, type MessageLoss } from './parts/messageLoss.mts';
import { causes, createSwitchLog } from './parts/switchLog.mts';
import { parseMessage, type Message } from './parts/parseMessage.mts';
import { createWifiModule } from './parts/wifiModule.mts';

export type CommandHandler = (message: Message) => void;

/**
 * A device's message handlers. The keys are topic names. Each value is either one handler for all messages with that
 * topic name, or an object with one handler for each `method`. In such an object, the key "" is for messages without a
 * method.
 *
 * The topic name is the topic without the device's MAC address: "APPWT" for `APPWT<mac>`, "APPWT_2" for the second
 * channel's topic `APPWT<mac>_2`, and "/findrhtemp" for `<mac>/findrhtemp`.
 */
export type MessageHandlers = Record<string, CommandHandler | Record<string, CommandHandler>>;

/**
 * How a device behaves. Each device has its own `Behaviour` object. The function that creates this object keeps the
 * state of the device in its local variables.
 */
export interface Behaviour {
  handlers: MessageHandlers;
  /** Reports the device's whole state. `Device` calls this function whenever the device comes online. */
  reportStatus: () => void;
  /** Runs when a phone sends a handshake over the LAN. Without this, the device reports its status once. */
  onLanHandshake?: () => void;
  /**
   * Many devices consist of a Wi-Fi module and a controller, which measures and switches. These fields describe the
   * firmware of the controller. Without them, the controller can't be upgraded.
   */
  controllerFirmware?: {
    /** Contains the controller's model code and, at the next position, its firmware version. */
    state: unknown[];
    /** The position of the model code in `state`. */
    modelPosition: number;
    /**
     * Which stage codes the device reports during an upgrade. `controllerReports` in `firmwareHandlers.mts` lists them.
     */
    upgradeStages: 'current' | 'older';
    /** Sends the new version after an upgrade. Without this function, the device sends its status. */
    report?: () => void;
  };
  /**
   * Reports the result of a firmware upgrade of the Wi-Fi module. `err` is 0 after a successful upgrade, or an error
   * number. Without this function, the device reports the result with the topic name "returnupdate".
   */
  reportUpgradeResult?: (err: number) => void;
  /**
   * Whether a device with its own `reportUpgradeResult` reports the progress of an upgrade. Devices without
   * `reportUpgradeResult` always report the progress.
   */
  reportsUpgradeProgress?: true;
  /**
   * The device publishes its presence and the results of upgrades on two topics: one that ends with the MAC address,
   * and one that begins with it.
   */
  usesAddressFirstTopics?: true;
  /** Answers requests to the device's web server on the local network. */
  handleHttpRequest?: SimulatedDevice['handleHttpRequest'];
  /** Returns the files that are stored on the device, by name. */
  getStoredFiles?: SimulatedDevice['getFiles'];
  /**
   * Functions that simulate events at the device itself, such as a pressed key or a lost sensor. Tests call a function
   * by sending its name as a field in `POST /sandbox/device/<mac>`.
   */
  controls?: Record<string, (value: never) => void>;
}

/** Creates the behaviour of one device. */
export type BehaviourFactory = (device: Device) => Behaviour;

/** How long a device repeats its reports after the phone's last request for them, in ms. */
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
  /** The handlers that every device has. A handler in `behaviour` for the same message takes precedence. */
  readonly #moduleHandlers: MessageHandlers;
  /** Each function handles one received message. The oldest message comes first. */
  readonly #pendingMessages: (() => void)[] = [];
  /** The reports that the device repeats every second, by transport. */
  readonly #repeatedReports = new Map<Transport, { sendReport: () => void; until: number; stop: () => void }>();
  /** The transport of the message that is being handled. */
  #currentTransport: Transport = 'broker';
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
    if (handleHttpRequest) this.handleHttpRequest = request => (this.silent ? undefined : handleHttpRequest(request));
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
    // Bluetooth and the LAN also work while the device is disconnected from the broker.
    const canReceive = () => this.#online || transport !== 'broker';
    if (!canReceive() || !topic.includes(this.mac)) return false;
    const topicName = topic.replace(this.mac, '');
    const message = parseMessage(text || '{}');
    if (!message) return false;
    const handler =
      findHandler(this.behaviour.handlers, topicName, message) ?? findHandler(this.#moduleHandlers, topicName, message);
    if (!handler) return false;

    const names = [topicName, message['method']];
    const isMessageLost = consumeMessageLoss(this.misses, names);
    // Not false, because the device knows this kind of message.
    if (isMessageLost) return true;
    const isAnswerLost = consumeMessageLoss(this.losesAnswer, names);
    const cause = message['source'] === 'timer' ? causes.timer : causes.app;
    const handleMessage = () => {
      if (isAnswerLost) this.runSilently(() => handler(message));
      else handler(message);
    };
    this.#runAfterReplyDelay(() => {
      // The device may have gone offline during the delay.
      if (!canReceive()) return;
      this.#runWithTransport(transport, () => this.switchLog.runWithCause(cause, handleMessage));
    });
    return true;
  }

  /**
   * Handles a message after a random delay. A later message can have a shorter delay. So after each delay, the device
   * handles the oldest pending message, to keep the messages in order.
   */
  #runAfterReplyDelay(handleMessage: () => void) {
    this.#pendingMessages.push(handleMessage);
    this.environment.runAfter(this.#getRandomDelay(), () => {
      const handleOldestMessage = this.#pendingMessages.shift()!;
      handleOldestMessage();
    });
  }

  onLanHandshake() {
    this.#runWithTransport('lan', this.behaviour.onLanHandshake ?? this.behaviour.reportStatus);
  }

  stopRepeatingReports(transport: Transport) {
    this.#repeatedReports.get(transport)?.stop();
    this.#repeatedReports.delete(transport);
  }

  /** Runs the callback. Everything that the callback sends with `reply` uses the given transport. */
  #runWithTransport(transport: Transport, callback: () => void) {
    this.#currentTransport = transport;
    try {
      callback();
    } finally {
      this.#currentTransport = 'broker';
    }
  }

  /** Runs the callback. Everything that the device sends during that time is lost. */
  runSilently(callback: () => void) {
    const { silent } = this;
    this.silent = true;
    try {
      callback();
    } finally {
      this.silent = silent;
    }
  }

  /** Only for message handlers. Sends the report unchanged, over the transport on which the handled message arrived. */
  reply(report: object | string, topicName = 'PROWT') {
    if (this.silent) return;
    const text = typeof report === 'string' ? report : JSON.stringify(report);
    if (this.#currentTransport !== 'broker') this.transportSenders[this.#currentTransport]?.(text);
    else if (this.#online) this.#publish(topicName, text, false);
  }

  /**
   * Only for message handlers. Sends the report immediately and repeats it every second, over the transport on which
   * the handled message arrived. Over Bluetooth, the device repeats the report until the phone disconnects. Over other
   * transports, it stops after `REPORTING_TIMEOUT`. If the device is already repeating a report, a call replaces that
   * report and restarts the timeout, but sends nothing immediately.
   */
  reportEverySecond(createReport: () => object | undefined) {
    const transport = this.#currentTransport;
    const until = transport === 'bluetooth' ? Infinity : Date.now() + REPORTING_TIMEOUT;
    const sendReport = () => {
      const report = createReport();
      if (report) this.reply(report);
    };
    const runningReport = this.#repeatedReports.get(transport);
    if (runningReport) {
      runningReport.sendReport = sendReport;
      runningReport.until = until;
      return;
    }
    const stop = this.environment.runEvery(1000, () => this.#sendRepeatedReport(transport));
    this.#repeatedReports.set(transport, { sendReport, until, stop });
    sendReport();
  }

  #sendRepeatedReport(transport: Transport) {
    const { sendReport, until } = this.#repeatedReports.get(transport)!;
    if (Date.now() < until) this.#runWithTransport(transport, sendReport);
    else this.stopRepeatingReports(transport);
  }

  /** Runs the callback about every `ms` milliseconds, and reports the status if the callback has changed `state`. */
  updateRegularly(state: unknown, callback: () => void, ms = 4000) {
    this.environment.runEvery(ms - 500 + this.random() * 1000, () => {
      const oldState = JSON.stringify(state);
      callback();
      const hasChanged = JSON.stringify(state) !== oldState;
      if (hasChanged) this.behaviour.reportStatus();
    });
  }

  /** Sends a report whose first field, `MAC`, contains the device's MAC address. */
  sendReport(topicName: string, fields: object, retain = false) {
    this.sendRawReport(topicName, { MAC: this.#getTopicAddress(topicName), ...fields }, retain);
  }

  /** Like `sendReport`, but doesn't add the field `MAC`. A string is sent unchanged. */
  sendRawReport(topicName: string, report: object | string, retain = false) {
    // Outputs can also switch without a command. Each change is reported, so log the changes here.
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
    // For the operation log, everything that happens at the device itself counts as a pressed key.
    this.switchLog.runWithCause(causes.key, () => controls[name]!(value as never));
  }

  /**
   * Returns the device's MAC address. If the topic name ends with the number of a channel, such as "PROWT_2", the
   * result ends with that number, too: `<mac>_2`.
   */
  #getTopicAddress(topicName: string) {
    const [, channel] = topicName.split('_');
    return channel ? `${this.mac}_${channel}` : this.mac;
  }

  /**
   * Publishes a message to the broker. With the topic name "PROWT", the topic is `PROWT<mac>`. With "PROWT_2", it is
   * `PROWT<mac>_2`, and with "/returnrhtemp", it is `<mac>/returnrhtemp`.
   */
  #publish(topicName: string, text: string, retain: boolean) {
    const nameWithoutChannel = topicName.split('_')[0]!;
    const address = this.#getTopicAddress(topicName);
    const topic = topicName.startsWith('/') ? address + nameWithoutChannel : nameWithoutChannel + address;
    this.environment.publish(topic, text, retain);
  }

  /** Replies to the app's query whether the device is online. */
  reportPresence(topicName: string) {
    this.sendReport(topicName, { isOnLine: true, version: this.version });
  }

  /**
   * Publishes whether the device is online. For a real device, the broker publishes this message when the device
   * connects or disconnects. So the sandbox publishes it even if the device is `silent`.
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

/** Returns the handler for the message's topic name and method, or `undefined` if there is none. */
function findHandler(handlers: MessageHandlers, topicName: string, message: Message) {
  // `hasOwn`, because a message could contain a name such as "constructor", which all objects have.
  const topicHandler = Object.hasOwn(handlers, topicName) ? handlers[topicName] : undefined;
  if (typeof topicHandler !== 'object') return topicHandler;
  const { method = '' } = message;
  return typeof method === 'string' && Object.hasOwn(topicHandler, method) ? topicHandler[method] : undefined;
}
