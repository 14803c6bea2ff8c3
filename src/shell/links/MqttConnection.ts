/** The app's one connection to the broker. It never reconnects by itself: the check in `mqtt.ts` and the screens ask for it. */
import { ReconnectDelay } from './ReconnectDelay';
import { currentRollback } from './optimistic';
import { MqttLink } from './MqttLink';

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
  return `app${'xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx'.replace(/[xy]/g, placeholder => {
    const digit = Math.floor((time + Math.random() * 16) % 16);
    time = Math.floor(time / 16);
    return (placeholder === 'x' ? digit : (digit & 3) | 8).toString(16);
  })}`;
}

/** Longer than any network that is worth waiting for; a new attempt then starts afresh. */
const connectTimeout = 10_000;

/**
 * What comes from the network may be a part of a topic only when it can't stand for other topics: a broker closes the line
 * to whoever publishes to such a topic, or asks for one that is none.
 */
export const hasNoWildcards = (name: unknown): name is string => typeof name === 'string' && /^[^+#\0]+$/.test(name);

function isTopic(topic: string): boolean {
  const isValid: boolean = hasNoWildcards(topic);
  if (!isValid) console.warn(`left out the topic ${topic}`);
  return isValid;
}

export class MqttConnection {
  private readonly clientId = newClientId();
  private client: MqttLink | undefined;
  private connecting: Promise<void> | undefined;
  /** Never changed in place, so that a handler can come or go while a message is handed round. */
  private handlers: readonly MessageHandler[] = [];
  /** What open screens live from, and for whom; renewed after a connect when nobody else does. */
  private readonly keptTopics = new Map<string, { qos: 0 | 1; owners: Set<object> }>();
  private readonly subscribedTopics = new Set<string>();
  private readonly reconnectDelay = new ReconnectDelay();
  /** The attempt that is under way was made for a network or a time that has gone. */
  private isOutdated = false;
  /** Counts up when a connection, or the attempt at one, is ended on purpose. */
  private endCount = 0;
  /** Counts up with each connect: what went out before may never have arrived. */
  connectionCount = 0;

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
    return (this.connecting ??= this.startConnection().finally(() => (this.connecting = undefined)));
  }

  private async startConnection(): Promise<void> {
    const { endCount } = this;
    this.client?.end();
    await this.reconnectDelay.wait();
    do {
      if (endCount !== this.endCount) throw new Error('ended');
      this.isOutdated = false;
      this.client = new this.Link(this.url, this.clientId, (...message) => this.onMessage(...message));
      this.subscribedTopics.clear();
      await this.client.ready(connectTimeout).catch((error: unknown) => {
        if (!this.isOutdated) throw error;
      });
    } while (this.isOutdated);
    this.connectionCount++;
    this.reconnectDelay.onConnected();
  }

  /** Somebody waits for what the next attempt brings. */
  skipDelay(): void {
    this.reconnectDelay.skip();
  }

  /** Another network, or a user who is back: the line may have died without closing, and an attempt hang for its whole time. */
  probe(): void {
    this.reconnectDelay.reset();
    if (this.isConnected()) return this.client!.probe();
    this.isOutdated = true;
    this.client?.end();
  }

  /** Whether the broker has been asked for anything. */
  get hasSubscriptions(): boolean {
    return this.subscribedTopics.size > 0;
  }

  /** The broker forgets what was subscribed, and so does the app. */
  end(): void {
    this.endCount++;
    this.reconnectDelay.reset();
    this.client?.end();
    this.subscribedTopics.clear();
    this.keptTopics.clear();
  }

  private onMessage(destinationName: string, payload: Uint8Array, retained: boolean): void {
    this.reconnectDelay.onMessage();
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
    const rollBack = currentRollback();
    if (this.client && this.isConnected() && isTopic(topic)) {
      this.client.publish(topic, text, qos, retained, rollBack);
      return true;
    }
    rollBack?.();
    return false;
  }

  /** With a keeper (an open screen) the topic is subscribed again after each connect until `release`. */
  subscribe(topic: string, qos: 0 | 1, owner?: object): void {
    if (!isTopic(topic)) return;
    if (owner) this.keepSubscribed(topic, qos, owner);
    if (!this.client || !this.isConnected()) throw new Error('not connected to the broker');
    this.client.subscribe(topic, qos);
    this.subscribedTopics.add(topic);
  }

  keepSubscribed(topic: string, qos: 0 | 1, owner: object): void {
    const keptTopic = this.keptTopics.get(topic);
    if (keptTopic) keptTopic.owners.add(owner);
    else this.keptTopics.set(topic, { qos, owners: new Set([owner]) });
  }

  releaseSubscriptions(owner: object): void {
    for (const [topic, { owners }] of this.keptTopics)
      if (owners.delete(owner) && !owners.size) this.keptTopics.delete(topic);
  }

  /** No open screen goes deaf after an outage, also when it does not listen to "mqttChongLian". */
  resubscribe(): void {
    if (this.isConnected())
      for (const [topic, { qos }] of this.keptTopics) if (!this.subscribedTopics.has(topic)) this.subscribe(topic, qos);
  }

  /** The same handler may stand here twice and is then called twice. */
  on(_event: 'messageReceived', handler: MessageHandler): void {
    this.handlers = [...this.handlers, handler];
  }

  removeListener(_event: 'messageReceived', handler: MessageHandler): void {
    const index = this.handlers.indexOf(handler);
    if (index >= 0) this.handlers = this.handlers.filter((_, i) => i !== index);
  }
}

const decoder = new TextDecoder();
