/** The app's one connection to the broker. It never reconnects by itself: the check in `mqtt.ts` and the screens ask for it. */
import { BrokerRest } from './brokerRest';
import { ifThisIsLost } from './early';
import { MqttLink } from './mqttLink';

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
  private readonly rest = new BrokerRest();
  /** The attempt that is under way was made for a network or a time that has gone. */
  private isOutdated = false;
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
    await this.rest.isOver();
    do {
      if (ended !== this.ended) throw new Error('ended');
      this.isOutdated = false;
      this.client = new this.Link(this.url, this.clientId, (...message) => this.received(...message));
      this.subscribed.clear();
      await this.client.ready(connectTimeout).catch((error: unknown) => {
        if (!this.isOutdated) throw error;
      });
    } while (this.isOutdated);
    this.connection++;
    this.rest.lineIsUp();
  }

  /** Somebody waits for what the next attempt brings. */
  hurry(): void {
    this.rest.hurry();
  }

  /** Another network, or a user who is back: the line may have died without closing, and an attempt hang for its whole time. */
  probe(): void {
    this.rest.forget();
    if (this.isConnected()) return this.client!.probe();
    this.isOutdated = true;
    this.client?.end();
  }

  /** Whether the broker has been asked for anything. */
  get hears(): boolean {
    return this.subscribed.size > 0;
  }

  /** The broker forgets what was subscribed, and so does the app. */
  end(): void {
    this.ended++;
    this.rest.forget();
    this.client?.end();
    this.subscribed.clear();
    this.kept.clear();
  }

  private received(destinationName: string, payload: Uint8Array, retained: boolean): void {
    this.rest.lineIsGood();
    const message = { destinationName, payloadString: decoder.decode(payload), retained };
    for (const handler of this.handlers)
      try {
        handler(message);
      } catch (error) {
        console.error(`message on ${destinationName}`, error);
      }
  }

  /**
   * Tells whether the text left. While the connection is down it is lost, for nothing is queued; a text of QoS 1 that the
   * broker never acknowledges is lost too. Either way `early.ts` takes back what was shown for it.
   */
  publish(topic: string, text: string, qos: 0 | 1, retained: boolean): boolean {
    const takeBack = ifThisIsLost();
    if (this.client && this.isConnected() && isTopic(topic)) {
      this.client.publish(topic, text, qos, retained, takeBack);
      return true;
    }
    takeBack?.();
    return false;
  }

  /** With a keeper (an open screen) the topic is subscribed again after each connect until `release`. */
  subscribe(topic: string, qos: 0 | 1, keeper?: object): void {
    if (!isTopic(topic)) return;
    if (keeper) this.keep(topic, qos, keeper);
    if (!this.client || !this.isConnected()) throw new Error('not connected to the broker');
    this.client.subscribe(topic, qos);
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
