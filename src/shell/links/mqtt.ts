/** The app's one connection to the broker. It never reconnects by itself: the check below and the screens ask for it. */
import { onLineInDoubt } from '../../platform/network/lineInDoubt';
import { emit } from '../events';
import { MqttLink } from './mqttLink';
import { settings } from '../settings';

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

export class MqttConnection {
  private readonly clientId = newClientId();
  private client: MqttLink | undefined;
  private connecting: Promise<void> | undefined;
  /** Never changed in place, so that a handler can come or go while a message is handed round. */
  private handlers: readonly MessageHandler[] = [];
  /** What open screens live from, and for whom; renewed after a connect when nobody else does. */
  private readonly kept = new Map<string, { qos: 0 | 1; keepers: Set<object> }>();
  private readonly subscribed = new Set<string>();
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
    this.client?.end();
    const client = new this.Link(this.url, this.clientId, (...message) => this.received(...message));
    this.client = client;
    this.subscribed.clear();
    await client.ready(connectTimeout);
    this.connection++;
  }

  /** A connection that has died without closing is down within seconds of this. */
  probe(): void {
    this.client?.probe();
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
    this.connected.publish(topic, text, qos, retained);
  }

  /** With a keeper (an open screen) the topic is subscribed again after each connect until `release`. */
  subscribe(topic: string, qos: 0 | 1, keeper?: object): void {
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

let waiting: (() => void)[] = [];
let running = false;

/**
 * Connects, then runs the callback and tells every screen with "mqttChongLian". While a connect is under way the callback
 * joins it; a failed connect drops it without a word. On a connected client the callback runs and nobody is told.
 */
export function mqttInit(callback?: () => void): void {
  if (mqttClient.isConnected()) return run(callback);
  if (callback) waiting.push(callback);
  if (running) return;
  running = true;
  void connectAndTell();
}

async function connectAndTell(): Promise<void> {
  const connected = await mqttClient.connect().then(
    () => true,
    () => false,
  );
  const callbacks = waiting;
  waiting = [];
  running = false;
  if (!connected) return;
  callbacks.forEach(run);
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
    if (mqttClient.isConnected()) return;
    console.log('尝试了一次重新连接');
    mqttInit();
  }, 1000);
}
