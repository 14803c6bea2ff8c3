/** A device screen's line to its device over the broker. */
import type { Screen } from '../../../navigation/Screen';
import { hand } from '../../../platform/input/hand';
import { emit, type EventName } from '../../../shell/events';
import { ifLost } from '../../../shell/links/early';
import { mqttClient, mqttInit } from '../../../shell/links/mqtt';
import type { Message } from '../../../shell/links/mqttConnection';
import { parseRelaxedJson } from '../../../shell/links/relaxedJson';
import type { Report } from '../../../shell/links/report';
import { moduleAddress } from './texts';
import { sayIfLost } from './sayIfLost';

type Take = (report: Report, message: Message) => void;

/** An answer that is not there by then was lost, or the device was away. */
const answerTakes = 1000;

interface FirstRead {
  ask: () => void;
  /** It goes another way than the broker's, and waits for none. */
  overAnotherWay?: boolean;
  lacks?: () => boolean;
}

export interface LinkPlan {
  /**
   * Subscriptions and first queries, in the order that the family needs; no orders. Runs again whenever the link is renewed,
   * and when the device says that it is online while the page still `lacks` the answer.
   */
  connectQjMqtt: () => void;
  lacks?: () => boolean;
  /**
   * Full topics, and what each report does: one thing, or one for each `method`. Other devices' reports arrive here too
   * and find nothing. Whatever says `isOnLine` on one of these topics speaks of the page's device.
   */
  reports: Record<string, Take | Record<string, Take>>;
  /** The same for topics on which a device answers with a bare list. */
  lists?: Record<string, (list: unknown[], message: Message) => void>;
  /** Before these: every message of every topic, with what it says; nothing where it can't be read. */
  heard?: (message: Message, said: unknown) => void;
  /** Events that renew the link. After an outage it asks anew in any case. */
  renewOn?: EventName[];
  /** Its devices may answer at once: after an outage the set-up goes out before a command that waited, not behind it. */
  subscribesFirst?: true;
}

export class DeviceLink {
  private linked = false;
  /** By a set-up that has waited for this connection. */
  private isAsked = false;
  private readonly firstReads: FirstRead[] = [];
  private askedAt = -Infinity;
  /** In ms. Each subscription brings the "online" again that the broker keeps: on a slow line a page would ask in a circle. */
  private patience = answerTakes;

  constructor(
    protected readonly screen: Screen,
    private readonly plan: LinkPlan,
  ) {}

  open(): void {
    mqttClient.on('messageReceived', this.received);
    this.screen.own(() => {
      mqttClient.removeListener('messageReceived', this.received);
      mqttClient.release(this);
    });
    for (const event of this.plan.renewOn ?? []) this.screen.listen(event, () => this.connect());
    // All that the page has asked when it opened, also what was answered.
    this.screen.listen('unanswered', key => key === this.screen.place.key && this.connect(true));
    // What the page shows may be hours old, if the phone was put away.
    this.screen.listen('mqttChongLian', () => {
      this.patience = answerTakes;
      if (!this.isAsked) this.connect();
      this.isAsked = false;
    });
    this.connect();
  }

  /** At once, or when the client has connected; never for a screen that has closed meanwhile. */
  private connect(withAnswered = false): void {
    const isWaiting = !mqttClient.isConnected();
    mqttInit(() => {
      if (!this.screen.isOpen) return;
      this.isAsked = isWaiting;
      this.setUp(withAnswered);
    });
  }

  private setUp(withAnswered = false): void {
    this.askedAt = performance.now();
    this.plan.connectQjMqtt();
    this.linked = true;
    for (const { ask, lacks } of this.firstReads) if (withAnswered || (lacks?.() ?? true)) ask();
  }

  /**
   * A first read that is no part of the set-up, and follows it. A form says whether it still `lacks` the answer, and is left
   * alone once it has it; what only shows something is read after each outage.
   */
  whenLinked(ask: () => void, how?: Omit<FirstRead, 'ask'>): void {
    this.firstReads.push({ ask, ...how });
    if (this.linked || how?.overAnotherWay) ask();
  }

  /** It says that it is online, and may have been away when the page asked. */
  private deviceIsOnline(): void {
    const isLacking = [this.plan, ...this.firstReads].some(({ lacks }) => lacks?.());
    if (!isLacking) return;
    const early = this.askedAt + this.patience - performance.now();
    if (early <= 0) {
      this.patience *= 2;
      return this.setUp();
    }
    // It may have come just now, and missed the question. Once only, or a silent device would be asked without end.
    if (this.patience === answerTakes)
      this.screen.later(early, () => mqttClient.isConnected() && this.deviceIsOnline());
  }

  /**
   * Sends a command now, or once the client has connected again, also when the screen has closed by then. On an open one
   * everything in it is made afresh: `again` is the whole operation where that begins earlier, with a question. It goes out
   * once or never, and its user hears of the latter, if it has come of a tap: pages also ask by themselves. `of` may send it
   * another way meanwhile.
   */
  command(act: () => void, again = act, of?: object): void {
    const lost = () => emit('orderLost', this.screen.place.key);
    const send = () => ifLost(lost, () => this.commandOnce(act, again, of));
    if (hand.isActing) sayIfLost(send);
    else send();
  }

  private commandOnce(act: () => void, again: () => void, of?: object): void {
    if (mqttClient.isConnected()) return act();
    mqttInit(() => {
      if (!this.screen.isOpen) return act();
      if (this.plan.subscribesFirst && !this.isAsked && mqttClient.isConnected()) {
        this.isAsked = true;
        this.setUp();
      }
      again();
    }, of);
  }

  /** Tells whether the text went out. While the client is down it is lost. */
  publish(topic: string, text: string, qos: 0 | 1 = 1, retained = false): boolean {
    return mqttClient.publish(topic, text, qos, retained);
  }

  subscribe(topic: string, qos: 0 | 1): void {
    mqttClient.subscribe(topic, qos, this);
  }

  /** A topic that the screen beneath has subscribed: it is renewed after an outage like this screen's own. */
  reliesOn(topic: string, qos: 0 | 1): void {
    mqttClient.keep(topic, qos, this);
  }

  private readonly received = (message: Message): void => {
    const { reports, lists, heard } = this.plan;
    const topic = message.destinationName;
    const take = rowOf(reports, topic);
    const takeList = rowOf(lists, topic);
    if (!take && !takeList && !heard) return;
    const said = read(message);
    heard?.(message, said);
    if (Array.isArray(said)) return takeList?.(said, message);
    if (typeof said !== 'object' || said === null) return;
    const report = said as Report;
    (typeof take === 'function' ? take : rowOf(take, report['method']))?.(report, message);
    if (take && report['isOnLine'] === true) this.deviceIsOnline();
    else if (take && report['isOnLine'] === false) this.patience = answerTakes;
  };
}

/** Whatever a device names, it finds rows only, not what every object inherits. */
const rowOf = <T>(table: Record<string, T> | undefined, key: unknown): T | undefined =>
  table && typeof key === 'string' && Object.hasOwn(table, key) ? table[key] : undefined;

function read({ destinationName, payloadString }: Message): unknown {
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
export const presenceOf = (mac: string): LinkPlan['reports'] => ({ [`returnisonline${moduleAddress(mac)}`]: () => {} });
