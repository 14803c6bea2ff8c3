/** The app's one connection to the broker. It never reconnects by itself: the check below and the screens ask for it. */
import { onLineInDoubt } from '../../platform/network/lineInDoubt';
import { emit } from '../events';
import { belonging, ifThisIsLost } from './early';
import { MqttLink } from './mqttLink';
import { settings } from '../settings';
import { pause } from '../waiting';

export interface Message {
  destinationName: string;
  payloadString: string;
  /** The broker kept it for new subscribers. */
  retained: boolean;
}
type MessageHandler = (message: Message) => void;

/** "app" and a random UUID; made once per process. */
function newClientId(): string {
  let time = Date.now();
  return `app${'xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx'.replace(/[xy]/g, place => {
    const digit = Math.floor((time + Math.random() * 16) % 16);
    time = Math.floor(time / 16);
    return (place === 'x' ? digit : (digit & 3) | 8).toString(16);
  })}`;
}

/** Longer than any network that is worth waiting for; a new attempt then starts afresh. */
const connectTimeout = 10_000;
/** In ms: nobody expects any more that a command which waited so long still does something. */
const tooLate = 15_000;

/**
 * A broker that drops a connection sooner than this, in ms, is left in peace before the next attempt, each time twice as
 * long: every screen wants to be back at once, and an overloaded broker would have that from every phone.
 */
const soon = 10_000;
const [shortestRest, longestRest] = [1000, 60_000];

/**
 * What comes from the network may be a part of a topic only when it can't stand for other topics: a broker closes the line
 * to whoever publishes to such a topic, or asks for one that is none.
 */
export const isPlain = (name: unknown): name is string => typeof name === 'string' && /^[^+#\0]+$/.test(name);

function isTopic(topic: string): boolean {
  const isGood: boolean = isPlain(topic);
  if (!isGood) console.warn(`left out the topic ${topic}`);
  return isGood;
}

export class MqttConnection {
  private readonly clientId = newClientId();
  private client: MqttLink | undefined;
  private connecting: Promise<void> | undefined;
  /** Never changed in place, so that a handler can come or go while a message is handed round. */
  private handlers: readonly MessageHandler[] = [];
  /** What open screens live from, and for whom; renewed after a connect when nobody else does. */
  private readonly kept = new Map<string, { qos: 0 | 1; keepers: Set<object> }>();
  private readonly subscribed = new Set<string>();
  /** When the last connection came up, until it is made anew. */
  private upSince: number | undefined;
  /** ms before the present attempt. */
  private rest = 0;
  private cutRest = (): void => undefined;
  /** Counts up when a connection, or the attempt at one, is ended on purpose. */
  private ended = 0;
  /** Counts up with each connect: what went out before may never have arrived. */
  connection = 0;

  constructor(
    private readonly url: string,
    private readonly Link = MqttLink,
  ) {}

  isConnected(): boolean {
    return this.client?.connected === true;
  }

  /** Joins a connect that is under way; does nothing on a connected client. */
  connect(): Promise<void> {
    if (this.isConnected()) return Promise.resolve();
    return (this.connecting ??= this.start().finally(() => (this.connecting = undefined)));
  }

  private async start(): Promise<void> {
    const { ended } = this;
    this.client?.end();
    if (this.upSince !== undefined) {
      const isShort = Date.now() - this.upSince < soon;
      this.upSince = undefined;
      this.rest = isShort ? Math.min(Math.max(this.rest * 2, shortestRest), longestRest) : 0;
      if (this.rest) await Promise.race([pause(this.rest), new Promise<void>(cut => (this.cutRest = cut))]);
      if (ended !== this.ended) throw new Error('ended');
    }
    const client = new this.Link(this.url, this.clientId, (...message) => this.received(...message));
    this.client = client;
    this.subscribed.clear();
    await client.ready(connectTimeout);
    this.connection++;
    this.upSince = Date.now();
  }

  /** Another network, and a user who is back, wait for nothing that the lines before have earned. */
  private skipRest(): void {
    this.upSince = undefined;
    this.cutRest();
  }

  /** A connection that has died without closing is down within seconds of this. */
  probe(): void {
    this.skipRest();
    this.client?.probe();
  }

  /** Whether the broker has been asked for anything. */
  get hears(): boolean {
    return this.subscribed.size > 0;
  }

  /** The broker forgets what was subscribed, and so does the app. */
  end(): void {
    this.ended++;
    this.skipRest();
    this.client?.end();
    this.subscribed.clear();
    this.kept.clear();
  }

  private received(destinationName: string, payload: Uint8Array, retained: boolean): void {
    const message = { destinationName, payloadString: decoder.decode(payload), retained };
    for (const handler of this.handlers)
      try {
        handler(message);
      } catch (error) {
        console.error(`message on ${destinationName}`, error);
      }
  }

  private get connected(): MqttLink {
    if (!this.client || !this.isConnected()) throw new Error('not connected to the broker');
    return this.client;
  }

  /** Fails at once while the connection is down; nothing is queued. */
  send(topic: string, text: string, qos: 0 | 1, retained: boolean): void {
    const { connected } = this;
    if (isTopic(topic)) connected.publish(topic, text, qos, retained, ifThisIsLost());
  }

  /** With a keeper (an open screen) the topic is subscribed again after each connect until `release`. */
  subscribe(topic: string, qos: 0 | 1, keeper?: object): void {
    if (!isTopic(topic)) return;
    if (keeper) this.keep(topic, qos, keeper);
    this.connected.subscribe(topic, qos);
    this.subscribed.add(topic);
  }

  keep(topic: string, qos: 0 | 1, keeper: object): void {
    const known = this.kept.get(topic);
    if (known) known.keepers.add(keeper);
    else this.kept.set(topic, { qos, keepers: new Set([keeper]) });
  }

  release(keeper: object): void {
    for (const [topic, { keepers }] of this.kept) if (keepers.delete(keeper) && !keepers.size) this.kept.delete(topic);
  }

  /** No open screen goes deaf after an outage, also when it does not listen to "mqttChongLian". */
  renewKept(): void {
    if (this.isConnected())
      for (const [topic, { qos }] of this.kept) if (!this.subscribed.has(topic)) this.subscribe(topic, qos);
  }

  /** The same handler may stand here twice and is then called twice. */
  on(_event: 'messageReceived', handler: MessageHandler): void {
    this.handlers = [...this.handlers, handler];
  }

  removeListener(_event: 'messageReceived', handler: MessageHandler): void {
    const at = this.handlers.indexOf(handler);
    if (at >= 0) this.handlers = this.handlers.filter((_, n) => n !== at);
  }
}

const decoder = new TextDecoder();

export const mqttClient = new MqttConnection(settings.broker);

interface Waiting {
  callback: () => void;
  takeBack?: () => void;
  patience: ReturnType<typeof setTimeout>;
}
const waiting = new Set<Waiting>();
let running = false;
/** Nobody is signed in any more. */
let away = false;

/**
 * Connects, then runs the callback and tells every screen with "mqttChongLian". While a connect is under way the callback
 * joins it; a connect that fails or takes too long drops it without a word. On a connected client the callback runs and
 * nobody is told.
 */
export function mqttInit(callback?: () => void): void {
  if (mqttClient.isConnected()) return run(callback);
  const takeBack = ifThisIsLost();
  if (away) return takeBack?.();
  if (callback) {
    const patience = setTimeout(() => drop([one]), tooLate);
    const one: Waiting = { callback, takeBack, patience };
    waiting.add(one);
  }
  if (running) return;
  running = true;
  void connectAndTell();
}

/**
 * Somebody has signed in or out: nothing that was subscribed before is heard any more. After a sign-out nobody connects,
 * also no screen that still lies below the sign-in screen.
 */
export function followAccount(signedIn: boolean): void {
  away = !signedIn;
  if (signedIn && !mqttClient.hears) return;
  drop([...waiting]);
  mqttClient.end();
}

/** The last first: what one took back may have been shown early itself. */
function drop(all: Waiting[]): void {
  for (const one of all.toReversed()) {
    clearTimeout(one.patience);
    if (waiting.delete(one)) run(one.takeBack);
  }
}

async function connectAndTell(): Promise<void> {
  const connected = await mqttClient.connect().then(
    () => true,
    () => false,
  );
  running = false;
  const all = [...waiting];
  if (!connected) return drop(all);
  waiting.clear();
  for (const { callback, takeBack, patience } of all) {
    clearTimeout(patience);
    belonging(takeBack, () => run(callback));
  }
  emit('mqttChongLian');
  mqttClient.renewKept();
}

function run(callback?: () => void): void {
  try {
    callback?.();
  } catch (error) {
    console.error('after connecting', error);
  }
}

/** For the life of the process: whenever the client is down, it is asked to connect. */
export function startReconnectCheck(): void {
  onLineInDoubt(() => mqttClient.probe());
  setInterval(() => {
    if (away || mqttClient.isConnected()) return;
    console.log('尝试了一次重新连接');
    mqttInit();
  }, 1000);
}
