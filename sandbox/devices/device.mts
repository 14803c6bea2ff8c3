/** One living module: it hears what is meant for it, answers late and in order, and tells whether it is there. */
import type { DeviceEnvironment, VirtualDevice, Transport } from '../types.mts';
import { firmwareHandlers } from './parts/firmwareHandlers.mts';
import { takeLoss, type Loss } from './parts/loss.mts';
import { causes, createSwitchLog } from './parts/switchLog.mts';
import { parseMessage, type Message } from './parts/parseMessage.mts';
import { createWifiModule } from './parts/wifiModule.mts';

export type CommandHandler = (message: Message) => void;

/**
 * What a family hears, by the topic's word: either one reaction, or one for each `method` of the text ("" for a
 * text without one). The word of a topic that begins with the address keeps its "/"; a channel's topics have the
 * channel behind the word ("APPWT_2").
 */
export type MessageHandlers = Record<string, CommandHandler | Record<string, CommandHandler>>;

/** How one kind of module behaves. It keeps its state in the closure that builds this. */
export interface Behaviour {
  handlers: MessageHandlers;
  /** Says the whole state. The module also does so when it comes back to the broker. */
  reportStatus: () => void;
  /** What it does when a phone on the local network calls, where that is not one `status`. */
  onLanHandshake?: () => void;
  /**
   * A controller behind the module: the array that holds its model code and, one place on, its firmware. `tell` says
   * that array where the status lacks it.
   */
  chip?: { state: unknown[]; model: number; numbering: 'current' | 'older'; report?: () => void };
  /** Tells how an upgrade of the module went (0: well), where the family has a way of its own for it. */
  reportUpgradeResult?: (err: number) => void;
  /** Such a family tells no progress before that, unless it says so here. */
  reportsUpgradeProgress?: true;
  /** Also tells its going and coming, and the end of an upgrade, on topics that begin with its address. */
  usesAddressFirstTopics?: true;
  /** Its web server on the local network, and the files that it keeps. */
  handleHttpRequest?: VirtualDevice['handleHttpRequest'];
  files?: VirtualDevice['files'];
  /** What can happen at the device itself (a key is pressed, a sensor lost): further fields of `POST /sandbox/device/<mac>`. */
  controls?: Record<string, (value: never) => void>;
}

export type BehaviourFactory = (device: Device) => Behaviour;

/** A device goes on reporting to a phone that has been silent for so long. */
export const REPORTING_TIMEOUT = 15_000;

export class Device implements VirtualDevice {
  readonly mac: string;
  readonly role: string;
  readonly category: string;
  readonly record: VirtualDevice['record'];
  silent = false;
  misses?: Loss;
  losesAnswer?: Loss;
  losesUpgradeFrom?: number;
  upgradeRestsAt: VirtualDevice['upgradeRestsAt'];
  fail: VirtualDevice['fail'];
  lan: VirtualDevice['lan'];
  pairing: VirtualDevice['pairing'];
  readonly handleHttpRequest: VirtualDevice['handleHttpRequest'];
  readonly reportListeners: VirtualDevice['reportListeners'] = new Set();
  readonly transportSenders: VirtualDevice['transportSenders'] = {};
  /** Firmware of the module itself. */
  version: string;
  /** From the order to upgrade the module until that has failed, or the module is back. */
  isUpgrading = false;
  readonly wifiModule = createWifiModule(this);
  readonly switchLog = createSwitchLog(() => this.#online);
  readonly behaviour: Behaviour;
  readonly #own: MessageHandlers;
  readonly #waiting: (() => void)[] = [];
  /** What it keeps telling over a way. */
  readonly #telling = new Map<Transport, { sendReport: () => void; until: number; stop: () => void }>();
  /** By which the text came that it is acting on. */
  #way: Transport = 'broker';
  #greeted = 0;
  #online: boolean;

  constructor(
    readonly environment: DeviceEnvironment,
    readonly random: () => number,
    identity: Pick<VirtualDevice, 'role' | 'category' | 'record'>,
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
    this.#own = {
      findisonline: () => this.reportPresence('returnisonline'),
      '/findisonline': () => this.reportPresence('/returnisonline'),
      findport: () => this.lan && this.sendReport('returnport', this.lan),
      ServerProducerToClient: firmwareHandlers(this),
      wifimodulewrite: this.wifiModule.handlers,
    };
    this.#announce();
  }

  get online() {
    return this.#online;
  }

  set online(online) {
    const cameOnline = online && !this.#online;
    this.#online = online;
    this.#announce();
    if (cameOnline) this.environment.runAfter(this.#delay(), this.behaviour.reportStatus);
  }

  receive(topic: string, text: string, way: Transport = 'broker') {
    const isDirect = way !== 'broker';
    const addressPosition = topic.indexOf(this.mac);
    if (addressPosition < 0 || !(this.#online || isDirect)) return false;
    const topicName = topic.slice(0, addressPosition) + topic.slice(addressPosition + this.mac.length);
    const message = parseMessage(text || '{}');
    const handler =
      message &&
      (findHandler(this.behaviour.handlers, topicName, message) ?? findHandler(this.#own, topicName, message));
    if (!handler) return false;
    const names = [topicName, message['method']];
    if (takeLoss(this.misses, names)) return true;
    const isAnswered = !takeLoss(this.losesAnswer, names);
    const cause = message['source'] === 'timer' ? causes.timer : causes.app;
    const handleMessage = () =>
      this.switchLog.withCause(cause, () => (isAnswered ? handler(message) : this.runUnheard(() => handler(message))));
    // Whichever delay ends first serves the text that came first: commands are never taken in the wrong order.
    this.#waiting.push(() => (this.#online || isDirect) && this.#over(way, handleMessage));
    this.environment.runAfter(this.#delay(), () => this.#waiting.shift()!());
    return true;
  }

  onLanHandshake() {
    // The app greets back at each datagram from an unexpected address: answering every time would never end.
    if (Date.now() - this.#greeted < 900) return;
    this.#greeted = Date.now();
    this.#over('lan', this.behaviour.onLanHandshake ?? this.behaviour.reportStatus);
  }

  resetTransport(way: Transport) {
    this.#telling.get(way)?.stop();
    this.#telling.delete(way);
  }

  #over(way: Transport, callback: () => void) {
    this.#way = way;
    try {
      callback();
    } finally {
      this.#way = 'broker';
    }
  }

  /** What it says meanwhile is lost on the way. */
  runUnheard(callback: () => void) {
    const { silent } = this;
    this.silent = true;
    try {
      callback();
    } finally {
      this.silent = silent;
    }
  }

  /** In a reaction: replies, without its name, only by the way that the question came. */
  reply(report: object | string, topicName = 'PROWT') {
    if (this.silent) return;
    const text = typeof report === 'string' ? report : JSON.stringify(report);
    if (this.#way !== 'broker') this.transportSenders[this.#way]?.(text);
    else if (this.#online) this.#publish(topicName, text, false);
  }

  /**
   * In a reaction: answers with this report now and then every second. Only Bluetooth knows whether somebody still
   * listens; over the other ways it has to be asked for anew, which replaces the report and keeps the beat.
   */
  repeatReport(report: () => object | undefined) {
    const way = this.#way;
    const until = way === 'bluetooth' ? Infinity : Date.now() + REPORTING_TIMEOUT;
    const sendReport = () => {
      const currentReport = report();
      if (currentReport) this.reply(currentReport);
    };
    const isRepeating = this.#telling.has(way);
    this.#telling.set(way, {
      sendReport,
      until,
      stop: this.#telling.get(way)?.stop ?? this.environment.runEvery(1000, () => this.#tellOn(way)),
    });
    if (!isRepeating) sendReport();
  }

  #tellOn(way: Transport) {
    const { sendReport, until } = this.#telling.get(way)!;
    if (Date.now() < until) this.#over(way, sendReport);
    else this.resetTransport(way);
  }

  /** Lets the module live: about once in `ms` it acts, and reports when that changed its state. */
  simulate(state: unknown, callback: () => void, ms = 4000) {
    this.environment.runEvery(ms - 500 + this.random() * 1000, () => {
      const before = JSON.stringify(state);
      callback();
      if (JSON.stringify(state) !== before) this.behaviour.reportStatus();
    });
  }

  /** Reports on the topic made of the word and the address, and names itself in the report. */
  sendReport(topicName: string, fields: object, retain = false) {
    this.sendUnnamedReport(topicName, { MAC: this.#addressOf(topicName), ...fields }, retain);
  }

  /** The same without its name: a record or a list as it is given, or a text byte for byte. */
  sendUnnamedReport(topicName: string, report: object | string, retain = false) {
    this.switchLog.logChanges();
    if (this.silent) return;
    const text = typeof report === 'string' ? report : JSON.stringify(report);
    // Its own reports, not what it tells the broker about itself.
    if (topicName === 'PROWT' || topicName === 'PowerRead') for (const listener of this.reportListeners) listener(text);
    if (this.#online) this.#publish(topicName, text, retain);
  }

  reportState() {
    this.behaviour.reportStatus();
  }

  files() {
    return this.behaviour.files?.() ?? {};
  }

  applyControl(name: string, value: unknown) {
    const { controls = {} } = this.behaviour;
    if (!Object.hasOwn(controls, name)) throw new Error(`a ${this.role} has no control "${name}"`);
    this.switchLog.withCause(causes.key, () => controls[name]!(value as never));
  }

  #addressOf(topicName: string) {
    const [, channel] = topicName.split('_');
    return channel ? `${this.mac}_${channel}` : this.mac;
  }

  #publish(topicName: string, text: string, retain: boolean) {
    const name = topicName.split('_')[0]!;
    const mac = this.#addressOf(topicName);
    this.environment.publish(topicName.startsWith('/') ? mac + name : name + mac, text, retain);
  }

  /** Answers whether it is there. */
  reportPresence(topicName: string) {
    this.sendReport(topicName, { isOnLine: true, version: this.version });
  }

  /** The broker knows who is connected, so this goes out whatever the module itself does. */
  #announce() {
    const presence = { MAC: this.mac, isOnLine: this.#online, version: this.version };
    this.#publish('returnisonline', JSON.stringify(presence), true);
    if (this.behaviour.usesAddressFirstTopics) this.#publish('/returnisonline', JSON.stringify(presence), true);
  }

  #delay() {
    return 50 + this.random() * 150;
  }
}

function findHandler(handlers: MessageHandlers, topicName: string, message: Message) {
  const handler = Object.hasOwn(handlers, topicName) ? handlers[topicName] : undefined;
  if (typeof handler !== 'object') return handler;
  const { method = '' } = message;
  return typeof method === 'string' && Object.hasOwn(handler, method) ? handler[method] : undefined;
}
