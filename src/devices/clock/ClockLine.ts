/** A screen's line to its clock: the forms of the texts that go out, and the clock's reports by method. */
import type { Screen } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import type { Message } from '../../shell/links/mqttConnection';
import type { Report } from '../../shell/links/report';
import { commandText } from '../kit/line/texts';
import { Busy } from '../kit/line/Busy';
import { DeviceLink, presenceOf } from '../kit/line/DeviceLink';
import type { DeviceParams } from '../record';

/** What the screens behind a clock's main screen are opened with. */
export interface BelowClock {
  params: Pick<DeviceParams, 'shebeiValue'>;
}

type Take = (report: Report, message: Message) => void;

/** Topics are named by the word before the MAC. */
export interface ClockPlan {
  /** In their order, each with its QoS. */
  subscribes?: Record<string, 0 | 1>;
  /** The first queries. They follow the subscriptions, also after a command that had to wait for the broker. */
  asks?: () => void;
  /** The page can't show the clock before an answer. A clock that was away is asked again. */
  lacks?: () => boolean;
  /** What the clock says on "PROWT", by method. */
  reports?: Record<string, Take>;
  otherTopics?: Record<string, Take | Record<string, Take>>;
  /** Before these: any readable message on "PROWT". */
  anyReport?: () => void;
  /** And before that: any message at all, of any device. */
  anyMessage?: () => void;
}

export const now = DateUtils.getTimeStamp;

export class ClockLine {
  readonly busy: Busy;
  readonly link: DeviceLink;

  constructor(
    screen: Screen,
    readonly mac: string,
    { subscribes = {}, asks = () => {}, lacks, reports = {}, otherTopics = {}, anyReport, anyMessage }: ClockPlan = {},
  ) {
    this.busy = new Busy(screen, { toast: true });
    const topics = Object.entries({ PROWT: reports, ...otherTopics });
    this.link = new DeviceLink(screen, {
      connectQjMqtt: () => {
        for (const [word, qos] of Object.entries(subscribes)) this.link.subscribe(word + mac, qos);
        asks();
      },
      lacks,
      reports: { ...presenceOf(mac), ...Object.fromEntries(topics.map(([word, take]) => [word + mac, take])) },
      heard({ destinationName }, said) {
        anyMessage?.();
        if (said !== undefined && destinationName === `PROWT${mac}`) anyReport?.();
      },
    });
  }

  open(): void {
    this.link.open();
  }

  /** Now or never. */
  tell(text: string): void {
    this.link.publish(`APPWT${this.mac}`, text);
  }

  ask(...methods: string[]): void {
    for (const method of methods) this.tell(`{"method":"${method}"}`);
  }

  /** Now or never, and without the cover. */
  set(method: string, param: number | string): void {
    this.tell(commandText(method, param));
  }

  /** The same for one entry of a list. */
  setEntry(method: string, param: string | readonly unknown[], index: number): void {
    this.tell(`{"method":"${method}","param":${JSON.stringify(param)},"index":${index},"time":${now()}}`);
  }

  /** Under the cover, now or once the broker is back. */
  command(act: () => void): void {
    this.busy.commandThenCover(this.link, act);
  }

  commonSingleMessage(method: string, value: number): void {
    this.command(() => this.set(method, value));
  }
}
