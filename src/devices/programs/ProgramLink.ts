/** The connection of a program screen to its device: a supply, a regulator or one channel of a regulator. */
import type { Screen } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import { formatCommand } from '../kit/link/commandTexts';
import { SubpageLink } from '../kit/link/SubpageLink';
import { alertIfLost } from '../kit/link/alertIfLost';
import { PendingConfirmation } from '../kit/link/PendingConfirmation';
import type { ProgramParams, DeviceFamily } from './deviceFamily';

/** The method of a command or query, and its parameters if it has any. */
export type Message = readonly [method: string, param?: readonly unknown[]];

/**
 * Only queries to a regulator contain the MAC address. `JSON.stringify` escapes the parameters, because a program's
 * name can contain quotes.
 */
function formatMessage([method, param]: Message, mac?: string): string {
  const paramField = param ? `,"param":${JSON.stringify(param)}` : '';
  const macField = mac ? `,"MAC":"${mac}"` : '';
  return `{"method":"${method}"${paramField}${macField},"time":${DateUtils.getTimeStamp()}}`;
}

interface ProgramLinkOptions {
  /** Names the Bluetooth subscription in console messages. */
  tag: string;
  /** Sent when the screen opens and after each reconnect. */
  queries?: readonly Message[];
  /** Queries a regulator before subscribing to its reports. By default, the queries follow the subscription. */
  queriesBeforeSubscribing?: boolean;
  /** Returns whether a reply to `queries` is still missing. If so, the queries are repeated. */
  needsData?: () => boolean;
  /** Over Bluetooth, also sends the queries as soon as the screen receives notifications, so they are sent twice. */
  repeatsQueriesOverBluetooth?: boolean;
  /** Handlers for the device's replies, by method. Each one gets the parameters of the reply. */
  replyHandlers: Record<string, (param: unknown[]) => void>;
  /** Runs when the device can't be reached any more. Queries are then repeated if `needsData` returns true. */
  onOffline?: () => void;
  /** Runs for each list of programs that the device sends. The first row is a header, which contains the list type. */
  onList?: (rows: unknown[]) => void;
}

export class ProgramLink {
  private readonly link: SubpageLink;
  private readonly mac: string;
  /**
   * Repeats the queries if replies are missing. With QoS 1, the broker has to acknowledge them, so a dead connection is
   * noticed too.
   */
  private readonly pendingData: PendingConfirmation;

  constructor(
    screen: Screen<ProgramParams>,
    private readonly family: DeviceFamily,
    private readonly options: ProgramLinkOptions,
  ) {
    this.mac = screen.params.macAddress ?? '';
    this.pendingData = new PendingConfirmation(screen, () => {
      if (!options.needsData?.()) this.pendingData.markConfirmed();
      else if (this.isOnline) this.sendQueries(1);
    });
    const replyHandlers = new Map<unknown, (param: unknown[]) => void>(Object.entries(options.replyHandlers));
    this.link = new SubpageLink(screen, 'sidePage', {
      tag: options.tag,
      connectQjMqtt: () => this.connectQjDyMqtt(),
      needsData: options.needsData,
      onReport: ({ method, param }) => {
        if (Array.isArray(param)) replyHandlers.get(method)?.(param);
      },
      onList: options.onList,
      onOffline: () => {
        options.onOffline?.();
        this.pendingData.expectConfirmation();
      },
      onBluetoothSubscribed: () => {
        if (options.repeatsQueriesOverBluetooth) this.sendQueries();
      },
    });
  }

  get isOnline(): boolean {
    return this.link.isOnline;
  }

  open(): void {
    this.link.open();
    // For a regulator, `connectQjDyMqtt` sends the queries.
    if (!this.family.queriesIncludeMac) this.link.queryOnConnect(() => this.sendQueries());
    this.pendingData.expectConfirmation();
  }

  /** Subscribes to the device's reports. If the device is a regulator, also sends the queries. */
  private connectQjDyMqtt(): void {
    const { queriesBeforeSubscribing } = this.options;
    const isRegulator = this.family.queriesIncludeMac;
    if (isRegulator && queriesBeforeSubscribing) this.sendQueries();
    this.link.broker.subscribe(`PROWT${this.mac}`, 0);
    if (isRegulator && !queriesBeforeSubscribing) this.sendQueries();
  }

  private sendQueries(qos?: 1): void {
    for (const message of this.options.queries ?? []) this.query(message, qos);
  }

  /**
   * Sends a command, if necessary after a reconnect. `onSent` runs when the command is sent. If the reconnect takes too
   * long, the command is dropped and an alert is shown.
   */
  commonArrayMessage(message: Message, onSent?: () => void): void {
    alertIfLost(() =>
      this.link.sendWhenConnected(() => {
        this.link.send(formatMessage(message));
        onSent?.();
      }),
    );
  }

  /**
   * Sends a query. The previous screens receive the reply too. While the broker is disconnected, queries are lost, so
   * repeat them if the reply is needed.
   */
  query(message: Message, qos: 0 | 1 = 0): void {
    if (this.family.queriesIncludeMac)
      this.link.broker.publish(`APPWT${this.mac}`, formatMessage(message, this.mac), qos);
    else this.link.send(formatMessage(message));
  }

  /**
   * Like `query`, but waits for a reconnect, and shows an alert if the query is lost. For queries that precede a
   * command.
   */
  queryOrAlert(message: Message): void {
    alertIfLost(() => this.link.sendWhenConnected(() => this.query(message, 1)));
  }

  /** Queries the status of a regulator, which the previous screen shows. */
  queryDeviceStatus(): void {
    this.link.send(formatCommand('find', '""'));
  }
}
