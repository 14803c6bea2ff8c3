/** A screen's line to its clock: the forms of the texts that go out, and the clock's reports by method. */
import type { Screen } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import type { Message } from '../../shell/links/MqttConnection';
import type { Report } from '../../shell/links/report';
import { commandText } from '../kit/link/commandTexts';
import { BusyOverlay } from '../kit/link/BusyOverlay';
import { DeviceLink, presenceHandler } from '../kit/link/DeviceLink';
import type { DeviceParams } from '../record';

/** What the screens behind a clock's main screen are opened with. */
export interface ClockSubpageParams {
  params: Pick<DeviceParams, 'shebeiValue'>;
}

type ReportHandler = (report: Report, message: Message) => void;

/** Topics are named by the word before the MAC. */
export interface ClockLineOptions {
  /** In their order, each with its QoS. */
  subscriptions?: Record<string, 0 | 1>;
  /** The first queries. They follow the subscriptions, also after a command that had to wait for the broker. */
  sendQueries?: () => void;
  /** The page can't show the clock before an answer. A clock that was away is asked again. */
  needsData?: () => boolean;
  /** What the clock says on "PROWT", by method. */
  reportHandlers?: Record<string, ReportHandler>;
  otherTopicHandlers?: Record<string, ReportHandler | Record<string, ReportHandler>>;
  /** Before these: any readable message on "PROWT". */
  onAnyReport?: () => void;
  /** And before that: any message at all, of any device. */
  onAnyMessage?: () => void;
}

export const getTimeStamp = DateUtils.getTimeStamp;

export class ClockLink {
  readonly busy: BusyOverlay;
  readonly deviceLink: DeviceLink;

  constructor(
    screen: Screen,
    readonly mac: string,
    {
      subscriptions = {},
      sendQueries = () => {},
      needsData,
      reportHandlers = {},
      otherTopicHandlers = {},
      onAnyReport,
      onAnyMessage,
    }: ClockLineOptions = {},
  ) {
    this.busy = new BusyOverlay(screen, { toast: true });
    const topics = Object.entries({ PROWT: reportHandlers, ...otherTopicHandlers });
    this.deviceLink = new DeviceLink(screen, {
      connectQjMqtt: () => {
        for (const [topicPrefix, qos] of Object.entries(subscriptions))
          this.deviceLink.subscribe(topicPrefix + mac, qos);
        sendQueries();
      },
      needsData,
      reportHandlers: {
        ...presenceHandler(mac),
        ...Object.fromEntries(topics.map(([topicPrefix, handler]) => [topicPrefix + mac, handler])),
      },
      onMessage({ destinationName }, content) {
        onAnyMessage?.();
        if (content !== undefined && destinationName === `PROWT${mac}`) onAnyReport?.();
      },
    });
  }

  open(): void {
    this.deviceLink.open();
  }

  /** Now or never. */
  publishCommand(text: string): void {
    this.deviceLink.publish(`APPWT${this.mac}`, text);
  }

  query(...methods: string[]): void {
    for (const method of methods) this.publishCommand(`{"method":"${method}"}`);
  }

  /** Now or never, and without the cover. */
  publishValue(method: string, param: number | string): void {
    this.publishCommand(commandText(method, param));
  }

  /** The same for one entry of a list. */
  publishEntry(method: string, param: string | readonly unknown[], index: number): void {
    this.publishCommand(
      `{"method":"${method}","param":${JSON.stringify(param)},"index":${index},"time":${getTimeStamp()}}`,
    );
  }

  /** Under the cover, now or once the broker is back. */
  command(action: () => void): void {
    this.busy.commandThenShow(this.deviceLink, action);
  }

  commonSingleMessage(method: string, value: number): void {
    this.command(() => this.publishValue(method, value));
  }
}
