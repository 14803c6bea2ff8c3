/**
 * The class of `mqttClient`, the app's client for the broker. It opens a new `MqttLink` for each connection. It never
 * reconnects by itself: `mqttInit` does that.
 */
import { ReconnectDelay } from './ReconnectDelay';
import { getRollbackOfCurrentCommand } from './optimisticUpdates';
import { MqttLink } from './MqttLink';

export interface Message {
  destinationName: string;
  payloadString: string;
  /** Whether the broker has stored this message and sends it to each new subscriber. Such a message may be old. */
  retained: boolean;
}
type MessageHandler = (message: Message) => void;

const decoder = new TextDecoder();

/** Returns "app" and a random UUID. */
function createClientId(): string {
  let remainingTime = Date.now();
  const uuid = 'xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx'.replace(/[xy]/g, placeholder => {
    // Add a digit of the current time to a random digit.
    const digit = Math.floor((remainingTime + Math.random() * 16) % 16);
    remainingTime = Math.floor(remainingTime / 16);
    // In a random UUID, the digit at "y" is between 8 and b.
    return (placeholder === 'y' ? (digit & 3) | 8 : digit).toString(16);
  });
  return `app${uuid}`;
}

/** How long an attempt to connect may take, in ms. On a usable network, connecting takes less time. */
const connectTimeout = 10_000;

/**
 * Whether a text can be part of a topic. Check texts from the network with this function: a wildcard would match other
 * topics too, and the broker disconnects clients that use an invalid topic.
 */
export const isValidTopicPart = (name: unknown): name is string => typeof name === 'string' && /^[^+#\0]+$/.test(name);

/** Returns whether a topic is valid. If not, logs a warning. */
function validateTopic(topic: string): boolean {
  const isValid: boolean = isValidTopicPart(topic);
  if (!isValid) console.warn(`ignored the invalid topic ${topic}`);
  return isValid;
}

export class MqttConnection {
  private readonly clientId = createClientId();
  private link: MqttLink | undefined;
  private connecting: Promise<void> | undefined;
  /** Never changed, only replaced, so that handlers can be added and removed while a message is being delivered. */
  private handlers: readonly MessageHandler[] = [];
  /** The topics that open screens need. After a reconnect, `resubscribe` subscribes to them again. */
  private readonly keptTopics = new Map<string, { qos: 0 | 1; owners: Set<object> }>();
  private readonly subscribedTopics = new Set<string>();
  private readonly reconnectDelay = new ReconnectDelay();
  /**
   * Whether the network has changed, or the app was in the background, since the running attempt to connect started.
   * The attempt is then repeated.
   */
  private isAttemptOutdated = false;
  /** Increases with each `disconnect()`, so that a running attempt notices it. */
  private disconnectCount = 0;
  /** Increases with each new connection. Messages that were sent over an earlier connection may be lost. */
  connectionCount = 0;

  constructor(
    private readonly url: string,
    private readonly Link = MqttLink,
  ) {}

  isConnected(): boolean {
    return this.link?.connected === true;
  }

  /** Whether the broker hasn't acknowledged all messages and pings yet. The connection may be slow or interrupted. */
  get hasUnacknowledgedMessages(): boolean {
    return this.link?.isAnswerPending === true;
  }

  /** Resolves when the client is connected. If an attempt is already running, this waits for it. */
  connect(): Promise<void> {
    if (this.isConnected()) return Promise.resolve();
    this.connecting ??= this.startConnection().finally(() => (this.connecting = undefined));
    return this.connecting;
  }

  private async startConnection(): Promise<void> {
    const disconnectCountAtStart = this.disconnectCount;
    this.link?.close();
    await this.reconnectDelay.waitForNextAttempt();
    do {
      const hasBeenEnded = this.disconnectCount !== disconnectCountAtStart;
      if (hasBeenEnded) throw new Error('ended');
      this.isAttemptOutdated = false;
      this.link = new this.Link(this.url, this.clientId, (...message) => this.deliverMessage(...message));
      this.subscribedTopics.clear();
      await this.link.waitUntilConnected(connectTimeout).catch((error: unknown) => {
        if (!this.isAttemptOutdated) throw error;
      });
    } while (this.isAttemptOutdated);
    this.connectionCount++;
    this.reconnectDelay.recordConnection();
  }

  /** Lets the next attempt to connect start sooner, because the user is waiting for it. */
  skipDelay(): void {
    this.reconnectDelay.skip();
  }

  /**
   * Call this after a change of network or a return to the foreground. The connection may be broken then, although it
   * hasn't been closed.
   */
  checkConnection(): void {
    this.reconnectDelay.reset();
    if (this.isConnected()) return this.link!.ping();
    // A running attempt to connect could hang until its timeout, so start a new one.
    this.isAttemptOutdated = true;
    this.link?.close();
  }

  /** Whether the client has subscribed to any topic since it connected. */
  get hasSubscriptions(): boolean {
    return this.subscribedTopics.size > 0;
  }

  /** Ends the connection or the attempt to connect, and forgets all subscriptions. */
  disconnect(): void {
    this.disconnectCount++;
    this.reconnectDelay.reset();
    this.link?.close();
    this.subscribedTopics.clear();
    this.keptTopics.clear();
  }

  private deliverMessage(destinationName: string, payload: Uint8Array, retained: boolean): void {
    this.reconnectDelay.recordMessage();
    const message = { destinationName, payloadString: decoder.decode(payload), retained };
    for (const handler of this.handlers)
      try {
        handler(message);
      } catch (error) {
        console.error(`message on ${destinationName}`, error);
      }
  }

  /**
   * Sends a message now or never. Returns whether it was sent. If the message is lost, because the client is
   * disconnected or the broker doesn't acknowledge a message with QoS 1, the optimistic update for it is rolled back.
   */
  publish(topic: string, text: string, qos: 0 | 1 = 1, retained = false): boolean {
    const rollBack = getRollbackOfCurrentCommand();
    if (this.link && this.isConnected() && validateTopic(topic)) {
      this.link.publish(topic, text, qos, retained, rollBack);
      return true;
    }
    rollBack?.();
    return false;
  }

  /**
   * Subscribes to a topic. Throws an error while disconnected. With an owner, usually the link of an open screen, the
   * subscription is renewed after each reconnect until `releaseSubscriptions`.
   */
  subscribe(topic: string, qos: 0 | 1, owner?: object): void {
    if (!validateTopic(topic)) return;
    if (owner) this.keepSubscribed(topic, qos, owner);
    if (!this.link || !this.isConnected()) throw new Error('not connected to the broker');
    this.link.subscribe(topic, qos);
    this.subscribedTopics.add(topic);
  }

  /**
   * Renews a subscription after each reconnect, until `releaseSubscriptions`. Use this for a topic that is already
   * subscribed.
   */
  keepSubscribed(topic: string, qos: 0 | 1, owner: object): void {
    const keptTopic = this.keptTopics.get(topic);
    if (keptTopic) keptTopic.owners.add(owner);
    else this.keptTopics.set(topic, { qos, owners: new Set([owner]) });
  }

  releaseSubscriptions(owner: object): void {
    for (const [topic, { owners }] of this.keptTopics) {
      owners.delete(owner);
      if (owners.size === 0) this.keptTopics.delete(topic);
    }
  }

  /** Call this after a reconnect. Renews the subscriptions that open screens need and haven't renewed themselves. */
  resubscribe(): void {
    if (!this.isConnected()) return;
    for (const [topic, { qos }] of this.keptTopics) {
      if (!this.subscribedTopics.has(topic)) this.subscribe(topic, qos);
    }
  }

  /** Adds a handler. A handler that was added twice is called twice. */
  on(_event: 'messageReceived', handler: MessageHandler): void {
    this.handlers = [...this.handlers, handler];
  }

  /** Removes a handler once, even if it was added twice. */
  removeListener(_event: 'messageReceived', handler: MessageHandler): void {
    const index = this.handlers.indexOf(handler);
    if (index >= 0) this.handlers = this.handlers.filter((_, i) => i !== index);
  }
}
