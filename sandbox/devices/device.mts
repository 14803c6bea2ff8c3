/** One living module: it hears what is meant for it, answers late and in order, and tells whether it is there. */
import type { DeviceWorld, VirtualDevice, Way } from '../types.mts';
import { firmware } from './parts/firmware.mts';
import { isLost, type Loss } from './parts/loss.mts';
import { causes, switchLog } from './parts/switchLog.mts';
import { read, type Heard } from './parts/reader.mts';
import { wifiModule } from './parts/wifiModule.mts';

export type Reaction = (heard: Heard) => void;

/**
 * What a family hears, by the topic's word: either one reaction, or one for each `method` of the text ("" for a
 * text without one). The word of a topic that begins with the address keeps its "/"; a channel's topics have the
 * channel behind the word ("APPWT_2").
 */
export type Hears = Record<string, Reaction | Record<string, Reaction>>;

/** How one kind of module behaves. It keeps its state in the closure that builds this. */
export interface Behaviour {
  hears: Hears;
  /** Says the whole state. The module also does so when it comes back to the broker. */
  status: () => void;
  /** What it does when a phone on the local network calls, where that is not one `status`. */
  greeted?: () => void;
  /**
   * A controller behind the module: the array that holds its model code and, one place on, its firmware. `tell` says
   * that array where the status lacks it.
   */
  chip?: { state: unknown[]; model: number; numbering: 'current' | 'older'; tell?: () => void };
  /** Tells how an upgrade of the module went (0: well), where the family has a way of its own for it. */
  upgraded?: (err: number) => void;
  /** Such a family tells no progress before that, unless it says so here. */
  tellsProgress?: true;
  /** Also tells its going and coming, and the end of an upgrade, on topics that begin with its address. */
  addressFirst?: true;
  /** Its web server on the local network, and the files that it keeps. */
  serve?: VirtualDevice['serve'];
  files?: VirtualDevice['files'];
  /** What can happen at the device itself (a key is pressed, a sensor lost): further fields of `POST /sandbox/device/<mac>`. */
  controls?: Record<string, (value: never) => void>;
}

export type Family = (device: Device) => Behaviour;

/** A device goes on reporting to a phone that has been silent for so long. */
export const PATIENCE = 15_000;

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
  readonly serve: VirtualDevice['serve'];
  readonly near: VirtualDevice['near'] = new Set();
  readonly direct: VirtualDevice['direct'] = {};
  /** Firmware of the module itself. */
  version: string;
  /** From the order to upgrade the module until that has failed, or the module is back. */
  loading = false;
  readonly wifi = wifiModule(this);
  readonly switching = switchLog(() => this.#online);
  readonly behaviour: Behaviour;
  readonly #own: Hears;
  readonly #waiting: (() => void)[] = [];
  /** What it keeps telling over a way. */
  readonly #telling = new Map<Way, { tell: () => void; until: number; stop: () => void }>();
  /** By which the text came that it is acting on. */
  #way: Way = 'broker';
  #greeted = 0;
  #online: boolean;

  constructor(
    readonly world: DeviceWorld,
    readonly random: () => number,
    is: Pick<VirtualDevice, 'role' | 'category' | 'record'>,
    family: Family,
    { online = true, version = 'V1.3.3' },
  ) {
    this.mac = is.record.macAddress;
    this.role = is.role;
    this.category = is.category;
    this.record = is.record;
    this.version = version;
    this.#online = online;
    this.behaviour = family(this);
    const { serve } = this.behaviour;
    this.serve = serve && (asked => (this.silent ? undefined : serve(asked)));
    this.#own = {
      findisonline: () => this.presence('returnisonline'),
      '/findisonline': () => this.presence('/returnisonline'),
      findport: () => this.lan && this.say('returnport', this.lan),
      ServerProducerToClient: firmware(this),
      wifimodulewrite: this.wifi.hears,
    };
    this.#announce();
  }

  get online() {
    return this.#online;
  }

  set online(online) {
    const back = online && !this.#online;
    this.#online = online;
    this.#announce();
    if (back) this.world.after(this.#delay(), this.behaviour.status);
  }

  hear(topic: string, text: string, way: Way = 'broker') {
    const directly = way !== 'broker';
    const at = topic.indexOf(this.mac);
    if (at < 0 || !(this.#online || directly)) return false;
    const word = topic.slice(0, at) + topic.slice(at + this.mac.length);
    const heard = read(text || '{}');
    const react = heard && (find(this.behaviour.hears, word, heard) ?? find(this.#own, word, heard));
    if (!react) return false;
    const names = [word, heard['method']];
    if (isLost(this.misses, names)) return true;
    const answered = !isLost(this.losesAnswer, names);
    const cause = heard['source'] === 'timer' ? causes.timer : causes.app;
    const act = () => this.switching.because(cause, () => (answered ? react(heard) : this.unheard(() => react(heard))));
    // Whichever delay ends first serves the text that came first: commands are never taken in the wrong order.
    this.#waiting.push(() => (this.#online || directly) && this.#over(way, act));
    this.world.after(this.#delay(), () => this.#waiting.shift()!());
    return true;
  }

  greet() {
    // The app greets back at each datagram from an unexpected address: answering every time would never end.
    if (Date.now() - this.#greeted < 900) return;
    this.#greeted = Date.now();
    this.#over('lan', this.behaviour.greeted ?? this.behaviour.status);
  }

  forget(way: Way) {
    this.#telling.get(way)?.stop();
    this.#telling.delete(way);
  }

  #over(way: Way, act: () => void) {
    this.#way = way;
    try {
      act();
    } finally {
      this.#way = 'broker';
    }
  }

  /** What it says meanwhile is lost on the way. */
  unheard(act: () => void) {
    const { silent } = this;
    this.silent = true;
    try {
      act();
    } finally {
      this.silent = silent;
    }
  }

  /** In a reaction: replies, without its name, only by the way that the question came. */
  answer(report: object | string, word = 'PROWT') {
    if (this.silent) return;
    const text = typeof report === 'string' ? report : JSON.stringify(report);
    if (this.#way !== 'broker') this.direct[this.#way]?.(text);
    else if (this.#online) this.#publish(word, text, false);
  }

  /**
   * In a reaction: answers with this report now and then every second. Only Bluetooth knows whether somebody still
   * listens; over the other ways it has to be asked for anew, which replaces the report and keeps the beat.
   */
  keepTelling(report: () => object | undefined) {
    const way = this.#way;
    const until = way === 'bluetooth' ? Infinity : Date.now() + PATIENCE;
    const tell = () => {
      const now = report();
      if (now) this.answer(now);
    };
    const running = this.#telling.has(way);
    this.#telling.set(way, {
      tell,
      until,
      stop: this.#telling.get(way)?.stop ?? this.world.every(1000, () => this.#tellOn(way)),
    });
    if (!running) tell();
  }

  #tellOn(way: Way) {
    const { tell, until } = this.#telling.get(way)!;
    if (Date.now() < until) this.#over(way, tell);
    else this.forget(way);
  }

  /** Lets the module live: about once in `ms` it acts, and reports when that changed its state. */
  live(state: unknown, act: () => void, ms = 4000) {
    this.world.every(ms - 500 + this.random() * 1000, () => {
      const before = JSON.stringify(state);
      act();
      if (JSON.stringify(state) !== before) this.behaviour.status();
    });
  }

  /** Reports on the topic made of the word and the address, and names itself in the report. */
  say(word: string, fields: object, retain = false) {
    this.sayBare(word, { MAC: this.#addressOf(word), ...fields }, retain);
  }

  /** The same without its name: a record or a list as it is given, or a text byte for byte. */
  sayBare(word: string, report: object | string, retain = false) {
    this.switching.look();
    if (this.silent) return;
    const text = typeof report === 'string' ? report : JSON.stringify(report);
    // Its own reports, not what it tells the broker about itself.
    if (word === 'PROWT' || word === 'PowerRead') for (const tell of this.near) tell(text);
    if (this.#online) this.#publish(word, text, retain);
  }

  report() {
    this.behaviour.status();
  }

  files() {
    return this.behaviour.files?.() ?? {};
  }

  control(name: string, value: unknown) {
    const { controls = {} } = this.behaviour;
    if (!Object.hasOwn(controls, name)) throw new Error(`a ${this.role} has no control "${name}"`);
    this.switching.because(causes.key, () => controls[name]!(value as never));
  }

  #addressOf(word: string) {
    const [, channel] = word.split('_');
    return channel ? `${this.mac}_${channel}` : this.mac;
  }

  #publish(word: string, text: string, retain: boolean) {
    const verb = word.split('_')[0]!;
    const mac = this.#addressOf(word);
    this.world.publish(word.startsWith('/') ? mac + verb : verb + mac, text, retain);
  }

  /** Answers whether it is there. */
  presence(word: string) {
    this.say(word, { isOnLine: true, version: this.version });
  }

  /** The broker knows who is connected, so this goes out whatever the module itself does. */
  #announce() {
    const presence = { MAC: this.mac, isOnLine: this.#online, version: this.version };
    this.#publish('returnisonline', JSON.stringify(presence), true);
    if (this.behaviour.addressFirst) this.#publish('/returnisonline', JSON.stringify(presence), true);
  }

  #delay() {
    return 50 + this.random() * 150;
  }
}

function find(hears: Hears, word: string, heard: Heard) {
  const row = Object.hasOwn(hears, word) ? hears[word] : undefined;
  if (typeof row !== 'object') return row;
  const { method = '' } = heard;
  return typeof method === 'string' && Object.hasOwn(row, method) ? row[method] : undefined;
}
