/**
 * Connects a screen to its weather clock: formats and sends commands and queries, and passes on the clock's reports.
 */
import { type Screen, observableState } from '../../navigation/Screen';
import { isRecord } from '../../shell/backEnd/records';
import { DateUtils } from '../../shell/dates';
import type { Message } from '../../shell/links/MqttConnection';
import type { Report } from '../../shell/links/report';
import { formatCommand, wifiModuleMac } from '../kit/link/commandTexts';
import { BusyOverlay } from '../kit/link/BusyOverlay';
import { BrokerLink, type BrokerLinkOptions, repeatQueriesWhenOnline } from '../kit/link/BrokerLink';
import type { DeviceParams } from '../record';

/** Route params of the screens that the clock's main screen opens. They contain the params of the main screen. */
export interface ClockSubpageParams {
  params: Partial<DeviceParams>;
}

type ReportHandler = (report: Report, message: Message) => void;

/** Topics are given without the clock's MAC address at their end. */
export interface ClockLinkOptions {
  /** The topics to subscribe to, in this order, with their QoS. */
  subscriptions?: Record<string, 0 | 1>;
  /** Sends the first queries. Runs after the subscriptions, when the screen opens and after each reconnect. */
  sendInitialQueries?: () => void;
  /** Whether the screen still lacks data. If so, the queries are repeated when the clock comes online. */
  needsData?: () => boolean;
  /** Handlers for reports on the topic "PROWT", by method. */
  reportHandlers?: Record<string, ReportHandler>;
  /** Handlers for reports on other topics. Either one for all reports on a topic, or one for each method. */
  otherTopicHandlers?: Record<string, ReportHandler | Record<string, ReportHandler>>;
  /** Runs before `reportHandlers`, for each message on "PROWT" that can be parsed. */
  onAnyReport?: () => void;
  /** Runs before `onAnyReport`, for each message on any topic, also from other devices. */
  onAnyMessage?: () => void;
}

/** The current Unix time in seconds. */
export const getTimeStamp = DateUtils.getTimeStamp;

export class ClockLink {
  readonly busy: BusyOverlay;
  readonly broker: BrokerLink;
  /** `zaiXian`: whether the clock is online. */
  readonly state = observableState({ zaiXian: true });

  constructor(
    screen: Screen,
    readonly mac: string,
    {
      subscriptions = {},
      sendInitialQueries = () => {},
      needsData,
      reportHandlers = {},
      otherTopicHandlers = {},
      onAnyReport,
      onAnyMessage,
    }: ClockLinkOptions = {},
  ) {
    this.busy = new BusyOverlay(screen);
    // A handler of the screen for "returnisonline" replaces the one of `repeatQueriesWhenOnline`.
    const handlersByTopic: BrokerLinkOptions['reportHandlers'] = { ...repeatQueriesWhenOnline(mac) };
    for (const [topicPrefix, handler] of Object.entries({ PROWT: reportHandlers, ...otherTopicHandlers }))
      handlersByTopic[topicPrefix + mac] = handler;
    this.broker = new BrokerLink(screen, {
      connectQjMqtt: () => {
        for (const [topicPrefix, qos] of Object.entries(subscriptions)) this.broker.subscribe(topicPrefix + mac, qos);
        sendInitialQueries();
      },
      needsData,
      reportHandlers: handlersByTopic,
      onMessage: ({ destinationName: topic, retained: isStored }, content) => {
        const isOnlineState = topic === `returnisonline${wifiModuleMac(mac)}` && isRecord(content);
        if (isOnlineState) this.state.zaiXian = Boolean(content['isOnLine']);
        onAnyMessage?.();
        const isReport = topic === `PROWT${mac}` && content !== undefined;
        if (!isReport) return;
        // A message that the broker has stored may be old: the clock may be offline now.
        if (!isStored) this.state.zaiXian = true;
        onAnyReport?.();
      },
    });
  }

  open(): void {
    this.broker.open();
  }

  /** Sends a text to the clock. While disconnected from the broker, the text is lost. */
  publishCommand(text: string): void {
    this.broker.publish(`APPWT${this.mac}`, text);
  }

  sendQueries(...methods: string[]): void {
    for (const method of methods) this.publishCommand(`{"method":"${method}"}`);
  }

  /** Sends a command with one value, without showing the overlay. While disconnected, the command is lost. */
  publishValue(method: string, param: number | string): void {
    this.publishCommand(formatCommand(method, param));
  }

  /** Like `publishValue`, but changes the entry at the position `index` of a list. */
  publishListEntry(method: string, param: string | readonly unknown[], index: number): void {
    this.publishCommand(
      `{"method":"${method}","param":${JSON.stringify(param)},"index":${index},"time":${getTimeStamp()}}`,
    );
  }

  /** Shows the busy overlay and runs `send`. While disconnected, waits a few seconds for a connection first. */
  sendWithOverlay(send: () => void): void {
    this.busy.sendWithOverlay(this.broker, send);
  }

  /** Sends a command with one number, and shows the overlay until the clock replies. */
  commonSingleMessage(method: string, value: number): void {
    this.sendWithOverlay(() => this.publishValue(method, value));
  }
}
