/** A screen's line to the program store of a supply, a regulator or one channel. */
import type { Screen } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import { commandText } from '../kit/line/texts';
import { GuestLink } from '../kit/line/GuestLink';
import { sayIfLost } from '../kit/line/sayIfLost';
import { Unconfirmed } from '../kit/line/Unconfirmed';
import type { ProgramParams, Side } from './sides';

/** A method, and its parameter where it has one. */
export type Message = readonly [method: string, param?: readonly unknown[]];

/** A question bears the MAC. Serialised, for a record's name may hold any character. */
const textOf = ([method, param]: Message, mac?: string) =>
  `{"method":"${method}"${param ? `,"param":${JSON.stringify(param)}` : ''}${mac ? `,"MAC":"${mac}"` : ''},"time":${DateUtils.getTimeStamp()}}`;

interface ProgramPlan {
  /** Whose notifications they are, for the console. */
  tag: string;
  /** What the screen asks when it opens, and after each outage. */
  reads?: readonly Message[];
  /** To a regulator they go out before the subscription, not after it. */
  readsFirst?: boolean;
  /** Something of that has not been told yet. */
  lacks?: () => boolean;
  /** On Bluetooth they also go out as soon as the screen listens. */
  readsTwice?: boolean;
  /** By method. Each gets the reply's parameter, which is a list. */
  replies: Record<string, (param: unknown[]) => void>;
  /** A header and the records of any of the store's lists. */
  listed?: (rows: unknown[]) => void;
}

export class ProgramLine {
  private readonly link: GuestLink;
  private readonly mac: string;

  constructor(
    private readonly screen: Screen<ProgramParams>,
    private readonly side: Side,
    private readonly plan: ProgramPlan,
  ) {
    this.mac = screen.params.macAddress ?? '';
    const replies = new Map<unknown, (param: unknown[]) => void>(Object.entries(plan.replies));
    this.link = new GuestLink(screen, 'sidePage', {
      tag: plan.tag,
      connectQjMqtt: () => this.connectQjDyMqtt(),
      lacks: plan.lacks,
      reported: ({ method, param }) => Array.isArray(param) && replies.get(method)?.(param),
      listed: plan.listed,
      subscribed: () => plan.readsTwice && this.read(),
    });
  }

  open(): void {
    this.link.open();
    if (!this.side.queries) this.link.whenLinked(() => this.read());
    // The device may have missed the question, or the line is dead: the broker's receipt tells, or nobody would notice.
    const missed = new Unconfirmed(this.screen, () => (this.plan.lacks?.() ? this.read(1) : missed.told()));
    missed.changed();
  }

  private connectQjDyMqtt(): void {
    const { readsFirst } = this.plan;
    if (this.side.queries && readsFirst) this.read();
    this.link.broker.subscribe(`PROWT${this.mac}`, 0);
    if (this.side.queries && !readsFirst) this.read();
  }

  private read(qos?: 1): void {
    for (const message of this.plan.reads ?? []) this.ask(message, qos);
  }

  /** Waits for the broker, and goes out once or never; `sent` tells which, and its user hears of the latter. */
  commonArrayMessage(message: Message, sent?: () => void): void {
    sayIfLost(() =>
      this.link.command(() => {
        this.link.send(textOf(message));
        sent?.();
      }),
    );
  }

  /** A question, which screens beneath may wait for too. It is lost while the broker is away: who lacks the answer asks again. */
  ask(message: Message, qos: 0 | 1 = 0): void {
    if (this.side.queries) this.link.broker.publish(`APPWT${this.mac}`, textOf(message, this.mac), qos);
    else this.link.send(textOf(message));
  }

  /** A question that a command begins with: it waits for the broker, and its loss is told. */
  commandToAsk(message: Message): void {
    sayIfLost(() => this.link.command(() => this.ask(message, 1)));
  }

  /** Asks a regulator for its status, which the screen beneath shows. */
  find(): void {
    this.link.send(commandText('find', '""'));
  }
}
