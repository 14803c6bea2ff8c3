/** Connects a screen to its device over the broker: subscribes, queries, passes on reports and sends commands. */
import type { Screen } from '../../../navigation/Screen';
import { userInput } from '../../../platform/input/userInput';
import { isRecord } from '../../../shell/backEnd/records';
import { emit, type EventName } from '../../../shell/events';
import { rollBackIfLost } from '../../../shell/links/optimisticUpdates';
import { mqttClient, mqttInit } from '../../../shell/links/mqtt';
import type { Message } from '../../../shell/links/MqttConnection';
import { parseRelaxedJson } from '../../../shell/links/parseRelaxedJson';
import type { Report } from '../../../shell/links/report';
import { wifiModuleMac } from './commandTexts';
import { alertIfLost } from './alertIfLost';
import { OnlineReports } from './OnlineReports';

type ReportHandler = (report: Report, message: Message) => void;

/**
 * How long a reply may take, in ms. Without a reply after this time, the message was lost, or the device is offline.
 */
const replyTimeout = 1000;

interface InitialQuery {
  query: () => void;
  /** Whether the query is sent over Bluetooth or the LAN. It then doesn't wait for the broker. */
  overOtherTransport?: boolean;
  /**
   * Returns whether the reply is still missing. Only then is the query repeated. Without this function, the query is
   * repeated after each reconnect.
   */
  needsData?: () => boolean;
}

export interface BrokerLinkOptions {
  /**
   * Subscribes to the device's topics, and sends the first queries, in the order that the device family needs. Must not
   * send commands, because this function runs again after each reconnect of the app or the device, on the events in
   * `refreshOn`, and while data is missing.
   */
  connectQjMqtt: () => void;
  /** Returns whether the screen still lacks data that `connectQjMqtt` queries. */
  needsData?: () => boolean;
  /**
   * The handlers for reports, by full topic. For each topic, pass one handler for all reports, or an object with a
   * handler for each `method`. Other messages are ignored. Only use topics on which nobody but the screen's device
   * reports, because each report means that the device is online. `OnlineReports` decides when a handler gets a report
   * with `isOnLine`.
   */
  reportHandlers: Record<string, ReportHandler | Record<string, ReportHandler>>;
  /** The handlers for messages that are a list instead of an object, by full topic. */
  listHandlers?: Record<string, (list: unknown[], message: Message) => void>;
  /**
   * Runs for every message on every topic, before the other handlers. `content` is `undefined` if the message can't be
   * parsed.
   */
  onMessage?: (message: Message, content: unknown) => void;
  /**
   * Events after which the link subscribes and queries again. It also does so after each reconnect, without an event.
   */
  refreshOn?: EventName[];
  /**
   * Makes `connectQjMqtt` run before a command that has waited for the connection. Use this for devices that may reply
   * at once.
   */
  subscribesFirst?: true;
  /** Set if the screen shows the device as online before the first report. */
  isOnlineAtFirst?: true;
}

export interface SendOptions {
  /**
   * Runs instead of `send` if the command had to wait for the broker or another transport, and the screen is still
   * open. Use this to repeat a whole operation, for example if it begins with a query.
   */
  afterWaiting?: () => void;
  /** Pass this to `runWaitingCommands` to send the waiting command over Bluetooth or the LAN instead of the broker. */
  sender?: object;
}

export class BrokerLink {
  private hasSubscribed = false;
  /**
   * Whether the link has already subscribed and queried since the broker was connected again. The event "mqttChongLian"
   * ("MQTT reconnected") then doesn't cause the same queries once more.
   */
  private hasSubscribedOnConnection = false;
  private readonly initialQueries: InitialQuery[] = [];
  private lastQueriedAt = -Infinity;
  /**
   * The delay before queries are repeated when the device comes online, in ms. It doubles each time. Otherwise, a
   * screen on a slow connection would query endlessly, because each subscription delivers the stored "online" message
   * again.
   */
  private retryDelay = replyTimeout;
  private readonly onlineReports: OnlineReports;
  /** The topics on which the screen has received a new message, not one that the broker had stored. */
  private readonly liveTopics = new Set<string>();
  /** Whether all values may be outdated, because the device has come online again and may have restarted. */
  private isOutdated = false;

  constructor(
    protected readonly screen: Screen,
    private readonly options: BrokerLinkOptions,
  ) {
    this.onlineReports = new OnlineReports(screen, {
      isOnlineAtFirst: options.isOnlineAtFirst ?? false,
      query: topic => this.publish(topic.replace('returnisonline', 'findisonline'), '{}'),
      onOnline: state => this.onOnline(state),
    });
  }

  /** Call this when the screen opens. Subscribes and queries, now and whenever the screen's values may be outdated. */
  open(): void {
    mqttClient.on('messageReceived', this.onMessageReceived);
    this.screen.addCleanup(() => {
      mqttClient.removeListener('messageReceived', this.onMessageReceived);
      mqttClient.releaseSubscriptions(this);
    });
    for (const event of this.options.refreshOn ?? [])
      this.screen.listen(event, () => this.subscribeAndQueryWhenConnected());
    // A command got no reply, so the screen may show outdated values. Repeat all queries, also those that had a reply.
    this.screen.listen('unanswered', key => {
      if (key === this.screen.navigation.key) this.subscribeAndQueryWhenConnected({ repeatsAllQueries: true });
    });
    // The app may have been in the background for hours, so all values may be outdated.
    this.screen.listen('mqttChongLian', () => {
      this.retryDelay = replyTimeout;
      // The device may have gone offline or come online meanwhile, so accept the stored report about this. Don't accept
      // other stored reports: they are usually older than what the screen shows, and the device replies to the queries
      // anyway.
      for (const topic of Array.from(this.liveTopics))
        if (topic.includes('returnisonline')) this.liveTopics.delete(topic);
      this.onlineReports.onReconnect();
      if (!this.hasSubscribedOnConnection) this.subscribeAndQueryWhenConnected();
      this.hasSubscribedOnConnection = false;
    });
    this.subscribeAndQueryWhenConnected();
  }

  /** Subscribes and queries now, or when the app is connected to the broker, if the screen is still open then. */
  private subscribeAndQueryWhenConnected(options?: { repeatsAllQueries: boolean }): void {
    const wasDisconnected = !mqttClient.isConnected();
    mqttInit(() => {
      if (!this.screen.isOpen) return;
      this.hasSubscribedOnConnection = wasDisconnected;
      this.subscribeAndQuery(options);
    });
  }

  /** Subscribes and queries. Leaves out queries whose reply has arrived, unless `repeatsAllQueries` is set. */
  private subscribeAndQuery({ repeatsAllQueries } = { repeatsAllQueries: false }): void {
    this.lastQueriedAt = performance.now();
    this.options.connectQjMqtt();
    this.hasSubscribed = true;
    for (const { query, needsData } of this.initialQueries) {
      const isNeeded = repeatsAllQueries || !needsData || needsData();
      if (isNeeded) query();
    }
  }

  /**
   * Adds a query that is sent after `connectQjMqtt`, now and after each reconnect. With `needsData`, the query is only
   * repeated while the reply is missing. Use `needsData` for forms, because a further reply would overwrite what the
   * user is editing.
   */
  queryOnConnect(query: () => void, options?: Omit<InitialQuery, 'query'>): void {
    this.initialQueries.push({ query, ...options });
    if (this.hasSubscribed || options?.overOtherTransport) query();
  }

  /** Runs when the device has reported that it is online. See `onOnline` of `OnlineReports`. */
  private onOnline({ hasReturned, isContradiction }: { hasReturned: boolean; isContradiction: boolean }): void {
    if (!hasReturned) return this.repeatUnansweredQueries();
    this.isOutdated = true;
    if (!isContradiction) {
      this.retryDelay = replyTimeout;
      if (mqttClient.isConnected()) this.subscribeAndQuery();
    }
    // The device may not have been ready for these queries.
    this.repeatUnansweredQueriesAfter(replyTimeout);
  }

  /**
   * Runs when the device is online. Repeats the queries if data is missing: the device may have been offline when it
   * was queried.
   */
  private repeatUnansweredQueries(): void {
    const isDataMissing =
      this.isOutdated || this.options.needsData?.() || this.initialQueries.some(({ needsData }) => needsData?.());
    if (!isDataMissing) return;
    const remainingDelay = this.lastQueriedAt + this.retryDelay - performance.now();
    if (remainingDelay <= 0) {
      this.retryDelay *= 2;
      return this.subscribeAndQuery();
    }
    // The device may have come online just after the last query. Retry only once, because a device that never replies
    // would be queried endlessly.
    const hasRetried = this.retryDelay !== replyTimeout;
    if (!hasRetried) this.repeatUnansweredQueriesAfter(remainingDelay);
  }

  private repeatUnansweredQueriesAfter(ms: number): void {
    this.screen.runAfter(ms, () => {
      if (mqttClient.isConnected()) this.repeatUnansweredQueries();
    });
  }

  /**
   * Runs `send` now, or after a reconnect within five seconds.
   *
   * If the command is lost, the event "orderLost" closes the screen's `BusyOverlay`, because there won't be a reply. An
   * alert also says that the command is lost, but only if it was caused by the user's input, and not by the screen
   * itself.
   */
  sendWhenConnected(send: () => void, options?: SendOptions): void {
    const onLost = () => emit('orderLost', this.screen.navigation.key);
    const sendOrReportLoss = () => rollBackIfLost({ send: () => this.sendNowOrAfterWaiting(send, options), onLost });
    if (userInput.isBeingHandled) alertIfLost(sendOrReportLoss);
    else sendOrReportLoss();
  }

  /**
   * Runs `send` if the app is connected to the broker. Otherwise, waits for the connection, and runs `afterWaiting`.
   */
  private sendNowOrAfterWaiting(send: () => void, { afterWaiting = send, sender }: SendOptions = {}): void {
    if (mqttClient.isConnected()) return send();
    mqttInit(() => {
      // The screen has closed, so it can't repeat the operation with `afterWaiting`. The command is still sent.
      if (!this.screen.isOpen) return send();
      const mustSubscribe = this.options.subscribesFirst && !this.hasSubscribedOnConnection;
      if (mustSubscribe && mqttClient.isConnected()) {
        this.hasSubscribedOnConnection = true;
        this.subscribeAndQuery();
      }
      afterWaiting();
    }, sender);
  }

  /** Sends a message now. Returns `false` if the app isn't connected to the broker: the message is then lost. */
  publish(topic: string, text: string, qos: 0 | 1 = 1, retained = false): boolean {
    return mqttClient.publish(topic, text, qos, retained);
  }

  subscribe(topic: string, qos: 0 | 1): void {
    mqttClient.subscribe(topic, qos, this);
  }

  /** Renews a subscription of the previous screen after each reconnect, as long as this screen is open. */
  keepSubscribed(topic: string, qos: 0 | 1): void {
    mqttClient.keepSubscribed(topic, qos, this);
  }

  /** Handles each message that the app receives from the broker, also on topics of other screens. */
  private readonly onMessageReceived = (message: Message): void => {
    const { reportHandlers, listHandlers, onMessage } = this.options;
    const { destinationName: topic, retained: isStored } = message;
    const hasReportHandler = findOwnEntry(reportHandlers, topic) !== undefined;
    const hasListHandler = findOwnEntry(listHandlers, topic) !== undefined;
    if (!hasReportHandler && !hasListHandler && !onMessage) return;
    // The broker delivers its stored message after each subscription. It may be older than what has arrived since.
    if (isStored && this.liveTopics.has(topic)) return;
    if (!isStored) this.liveTopics.add(topic);
    const content = parseMessage(message);
    const isOnlineReport = hasReportHandler && isRecord(content) && typeof content['isOnLine'] === 'boolean';
    if (isOnlineReport) {
      // `OnlineReports` may pass the report on now, later or never, because it hides short interruptions.
      const passOn = (report: Report) => this.callHandlers(message, report);
      return this.onlineReports.handleReport({ topic, content, isStored, passOn });
    }
    const isPresentReport = hasReportHandler && content !== undefined && !isStored;
    if (isPresentReport) {
      // The device has just sent this report, so it is online, and the screen's values are up to date.
      this.isOutdated = false;
      this.onlineReports.handleOtherReport();
    }
    this.callHandlers(message, content);
  };

  /** Passes the content of a message to the handlers for its topic. */
  private callHandlers(message: Message, content: unknown): void {
    const { reportHandlers, listHandlers, onMessage } = this.options;
    const topic = message.destinationName;
    onMessage?.(message, content);
    if (Array.isArray(content)) {
      findOwnEntry(listHandlers, topic)?.(content, message);
      return;
    }
    const handler = findOwnEntry(reportHandlers, topic);
    if (!isRecord(content) || !handler) return;
    const reportHandler = typeof handler === 'function' ? handler : findOwnEntry(handler, content['method']);
    reportHandler?.(content, message);
  }
}

/** Ignores inherited properties, because a device could send a method like "constructor". */
const findOwnEntry = <T>(table: Record<string, T> | undefined, key: unknown): T | undefined =>
  table && typeof key === 'string' && Object.hasOwn(table, key) ? table[key] : undefined;

/** Returns `undefined` for an empty message, and for one that can't be parsed. */
export function parseMessage({ destinationName, payloadString }: Message): unknown {
  // An empty message only deletes the message that the broker has stored.
  if (!payloadString) return undefined;
  try {
    return parseRelaxedJson(payloadString);
  } catch {
    console.log(`unreadable message on ${destinationName}`);
    return undefined;
  }
}

/**
 * Makes a link repeat unanswered queries when the device comes online. For screens that don't handle reports on
 * "returnisonline" themselves. This topic must be subscribed, for example by the previous screen.
 */
export const repeatQueriesWhenOnline = (mac: string): BrokerLinkOptions['reportHandlers'] => ({
  [`returnisonline${wifiModuleMac(mac)}`]: () => {},
});
