/** A device screen's line to its device over the broker. */
import type { Screen } from '../../../navigation/Screen';
import { userInput } from '../../../platform/input/userInput';
import { emit, type EventName } from '../../../shell/events';
import { rollBackIfLost } from '../../../shell/links/optimistic';
import { mqttClient, mqttInit } from '../../../shell/links/mqtt';
import type { Message } from '../../../shell/links/MqttConnection';
import { parseRelaxedJson } from '../../../shell/links/parseRelaxedJson';
import type { Report } from '../../../shell/links/report';
import { wifiModuleMac } from './commandTexts';
import { alertIfLost } from './alertIfLost';

type ReportHandler = (report: Report, message: Message) => void;

/** An answer that is not there by then was lost, or the device was away. */
const answerTimeout = 1000;

interface FirstRead {
  query: () => void;
  /** It goes another way than the broker's, and waits for none. */
  overOtherTransport?: boolean;
  needsData?: () => boolean;
}

export interface DeviceLinkOptions {
  /**
   * Subscriptions and first queries, in the order that the family needs; no orders. Runs again whenever the link is renewed,
   * and when the device says that it is online while the page still `lacks` the answer.
   */
  connectQjMqtt: () => void;
  needsData?: () => boolean;
  /**
   * Full topics, and what each report does: one thing, or one for each `method`. Other devices' reports arrive here too
   * and find nothing. Whatever says `isOnLine` on one of these topics speaks of the page's device.
   */
  reportHandlers: Record<string, ReportHandler | Record<string, ReportHandler>>;
  /** The same for topics on which a device answers with a bare list. */
  listHandlers?: Record<string, (list: unknown[], message: Message) => void>;
  /** Before these: every message of every topic, with what it says; nothing where it can't be read. */
  onMessage?: (message: Message, content: unknown) => void;
  /** Events that renew the link. After an outage it asks anew in any case. */
  reconnectOn?: EventName[];
  /** Its devices may answer at once: after an outage the set-up goes out before a command that waited, not behind it. */
  subscribesFirst?: true;
}

export class DeviceLink {
  private hasBeenSetUp = false;
  /** By a set-up that has waited for this connection. */
  private isSetUpForConnection = false;
  private readonly firstReads: FirstRead[] = [];
  private lastSetUpAt = -Infinity;
  /** In ms. Each subscription brings the "online" again that the broker keeps: on a slow line a page would ask in a circle. */
  private retryDelay = answerTimeout;

  constructor(
    protected readonly screen: Screen,
    private readonly options: DeviceLinkOptions,
  ) {}

  open(): void {
    mqttClient.on('messageReceived', this.onMessageReceived);
    this.screen.addCleanup(() => {
      mqttClient.removeListener('messageReceived', this.onMessageReceived);
      mqttClient.releaseSubscriptions(this);
    });
    for (const event of this.options.reconnectOn ?? []) this.screen.listen(event, () => this.connect());
    // All that the page has asked when it opened, also what was answered.
    this.screen.listen('unanswered', key => key === this.screen.navigation.key && this.connect(true));
    // What the page shows may be hours old, if the phone was put away.
    this.screen.listen('mqttChongLian', () => {
      this.retryDelay = answerTimeout;
      if (!this.isSetUpForConnection) this.connect();
      this.isSetUpForConnection = false;
    });
    this.connect();
  }

  /** At once, or when the client has connected; never for a screen that has closed meanwhile. */
  private connect(rereadAll = false): void {
    const wasDisconnected = !mqttClient.isConnected();
    mqttInit(() => {
      if (!this.screen.isOpen) return;
      this.isSetUpForConnection = wasDisconnected;
      this.setUp(rereadAll);
    });
  }

  private setUp(rereadAll = false): void {
    this.lastSetUpAt = performance.now();
    this.options.connectQjMqtt();
    this.hasBeenSetUp = true;
    for (const { query, needsData } of this.firstReads) if (rereadAll || (needsData?.() ?? true)) query();
  }

  /**
   * A first read that is no part of the set-up, and follows it. A form says whether it still `lacks` the answer, and is left
   * alone once it has it; what only shows something is read after each outage.
   */
  onConnected(query: () => void, readOptions?: Omit<FirstRead, 'query'>): void {
    this.firstReads.push({ query, ...readOptions });
    if (this.hasBeenSetUp || readOptions?.overOtherTransport) query();
  }

  /** It says that it is online, and may have been away when the page asked. */
  private onDeviceOnline(): void {
    const isDataMissing = [this.options, ...this.firstReads].some(({ needsData }) => needsData?.());
    if (!isDataMissing) return;
    const remainingDelay = this.lastSetUpAt + this.retryDelay - performance.now();
    if (remainingDelay <= 0) {
      this.retryDelay *= 2;
      return this.setUp();
    }
    // It may have come just now, and missed the question. Once only, or a silent device would be asked without end.
    if (this.retryDelay === answerTimeout)
      this.screen.runAfter(remainingDelay, () => mqttClient.isConnected() && this.onDeviceOnline());
  }

  /**
   * Sends a command now, or once the client has connected again, also when the screen has closed by then. On an open one
   * everything in it is made afresh: `again` is the whole operation where that begins earlier, with a question. It goes out
   * once or never, and its user hears of the latter, if it has come of a tap: pages also ask by themselves. `of` may send it
   * another way meanwhile.
   */
  command(action: () => void, actionAfterReconnect = action, sender?: object): void {
    const onLost = () => emit('orderLost', this.screen.navigation.key);
    const sendOrReportLoss = () =>
      rollBackIfLost(onLost, () => this.sendWhenConnected(action, actionAfterReconnect, sender));
    if (userInput.isBeingHandled) alertIfLost(sendOrReportLoss);
    else sendOrReportLoss();
  }

  private sendWhenConnected(action: () => void, actionAfterReconnect: () => void, sender?: object): void {
    if (mqttClient.isConnected()) return action();
    mqttInit(() => {
      if (!this.screen.isOpen) return action();
      if (this.options.subscribesFirst && !this.isSetUpForConnection && mqttClient.isConnected()) {
        this.isSetUpForConnection = true;
        this.setUp();
      }
      actionAfterReconnect();
    }, sender);
  }

  /** Tells whether the text went out. While the client is down it is lost. */
  publish(topic: string, text: string, qos: 0 | 1 = 1, retained = false): boolean {
    return mqttClient.publish(topic, text, qos, retained);
  }

  subscribe(topic: string, qos: 0 | 1): void {
    mqttClient.subscribe(topic, qos, this);
  }

  /** A topic that the screen beneath has subscribed: it is renewed after an outage like this screen's own. */
  keepSubscribed(topic: string, qos: 0 | 1): void {
    mqttClient.keepSubscribed(topic, qos, this);
  }

  private readonly onMessageReceived = (message: Message): void => {
    const { reportHandlers, listHandlers, onMessage } = this.options;
    const topic = message.destinationName;
    const handler = ownEntry(reportHandlers, topic);
    const listHandler = ownEntry(listHandlers, topic);
    if (!handler && !listHandler && !onMessage) return;
    const content = parseMessage(message);
    onMessage?.(message, content);
    if (Array.isArray(content)) return listHandler?.(content, message);
    if (typeof content !== 'object' || content === null) return;
    const report = content as Report;
    (typeof handler === 'function' ? handler : ownEntry(handler, report['method']))?.(report, message);
    if (handler && report['isOnLine'] === true) this.onDeviceOnline();
    else if (handler && report['isOnLine'] === false) this.retryDelay = answerTimeout;
  };
}

/** Whatever a device names, it finds rows only, not what every object inherits. */
const ownEntry = <T>(table: Record<string, T> | undefined, key: unknown): T | undefined =>
  table && typeof key === 'string' && Object.hasOwn(table, key) ? table[key] : undefined;

function parseMessage({ destinationName, payloadString }: Message): unknown {
  // An empty text only clears what the broker kept.
  if (!payloadString) return undefined;
  try {
    return parseRelaxedJson(payloadString);
  } catch {
    console.log(`unreadable message on ${destinationName}`);
    return undefined;
  }
}

/** For a page that needs to know of its device's presence only to ask it again. The screen beneath has subscribed the topic. */
export const presenceHandler = (mac: string): DeviceLinkOptions['reportHandlers'] => ({
  [`returnisonline${wifiModuleMac(mac)}`]: () => {},
});
