/** A screen's line to the program store of a supply, a regulator or one channel. */
import type { Screen } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import { commandText } from '../kit/link/commandTexts';
import { SubpageLink } from '../kit/link/SubpageLink';
import { alertIfLost } from '../kit/link/alertIfLost';
import { PendingConfirmation } from '../kit/link/PendingConfirmation';
import type { ProgramParams, DeviceFamily } from './deviceFamily';

/** A method, and its parameter where it has one. */
export type Message = readonly [method: string, param?: readonly unknown[]];

/** A question bears the MAC. Serialised, for a record's name may hold any character. */
const formatMessage = ([method, param]: Message, mac?: string) =>
  `{"method":"${method}"${param ? `,"param":${JSON.stringify(param)}` : ''}${mac ? `,"MAC":"${mac}"` : ''},"time":${DateUtils.getTimeStamp()}}`;

interface ProgramLinkOptions {
  /** Whose notifications they are, for the console. */
  tag: string;
  /** What the screen asks when it opens, and after each outage. */
  queries?: readonly Message[];
  /** To a regulator they go out before the subscription, not after it. */
  queriesBeforeSubscribing?: boolean;
  /** Something of that has not been told yet. */
  needsData?: () => boolean;
  /** On Bluetooth they also go out as soon as the screen listens. */
  queriesOnBluetoothSubscribed?: boolean;
  /** By method. Each gets the reply's parameter, which is a list. */
  replyHandlers: Record<string, (param: unknown[]) => void>;
  /** A header and the records of any of the store's lists. */
  onList?: (rows: unknown[]) => void;
}

export class ProgramLink {
  private readonly link: SubpageLink;
  private readonly mac: string;

  constructor(
    private readonly screen: Screen<ProgramParams>,
    private readonly family: DeviceFamily,
    private readonly options: ProgramLinkOptions,
  ) {
    this.mac = screen.params.macAddress ?? '';
    const replies = new Map<unknown, (param: unknown[]) => void>(Object.entries(options.replyHandlers));
    this.link = new SubpageLink(screen, 'sidePage', {
      tag: options.tag,
      connectQjMqtt: () => this.connectQjDyMqtt(),
      needsData: options.needsData,
      onReport: ({ method, param }) => Array.isArray(param) && replies.get(method)?.(param),
      onList: options.onList,
      onBluetoothSubscribed: () => options.queriesOnBluetoothSubscribed && this.sendQueries(),
    });
  }

  open(): void {
    this.link.open();
    if (!this.family.queriesIncludeMac) this.link.onConnected(() => this.sendQueries());
    // The device may have missed the question, or the line is dead: the broker's receipt tells, or nobody would notice.
    const pendingData = new PendingConfirmation(this.screen, () =>
      this.options.needsData?.() ? this.sendQueries(1) : pendingData.markConfirmed(),
    );
    pendingData.markSent();
  }

  private connectQjDyMqtt(): void {
    const { queriesBeforeSubscribing } = this.options;
    if (this.family.queriesIncludeMac && queriesBeforeSubscribing) this.sendQueries();
    this.link.broker.subscribe(`PROWT${this.mac}`, 0);
    if (this.family.queriesIncludeMac && !queriesBeforeSubscribing) this.sendQueries();
  }

  private sendQueries(qos?: 1): void {
    for (const message of this.options.queries ?? []) this.query(message, qos);
  }

  /** Waits for the broker, and goes out once or never; `sent` tells which, and its user hears of the latter. */
  commonArrayMessage(message: Message, onSent?: () => void): void {
    alertIfLost(() =>
      this.link.command(() => {
        this.link.send(formatMessage(message));
        onSent?.();
      }),
    );
  }

  /** A question, which screens beneath may wait for too. It is lost while the broker is away: who lacks the answer asks again. */
  query(message: Message, qos: 0 | 1 = 0): void {
    if (this.family.queriesIncludeMac)
      this.link.broker.publish(`APPWT${this.mac}`, formatMessage(message, this.mac), qos);
    else this.link.send(formatMessage(message));
  }

  /** A question that a command begins with: it waits for the broker, and its loss is told. */
  queryOrAlert(message: Message): void {
    alertIfLost(() => this.link.command(() => this.query(message, 1)));
  }

  /** Asks a regulator for its status, which the screen beneath shows. */
  find(): void {
    this.link.send(commandText('find', '""'));
  }
}
