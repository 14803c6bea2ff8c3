/** The form in which a data group is read, changed and written back, always over the broker. Its screen brings the texts. */
import { type Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import type { ConnType } from '../../../shell/links/lanLink';
import type { Report } from '../../../shell/links/report';
import { Draft } from '../entry/Draft';
import { Keypad } from '../entry/Keypad';
import { Busy } from '../line/Busy';
import { GuestLink, type GuestParams } from '../line/GuestLink';
import { OwnAnswers } from '../line/OwnAnswers';
import { sayIfLost } from '../line/sayIfLost';
import { numberOf } from '../readings/numberOf';
import { is } from '../readings/readings';
import type { Supply } from '../readings/registers';
import {
  fieldKeypad,
  type GroupField,
  groupFields,
  type GroupRecord,
  isStored,
  readGroup,
  type TypedField,
} from './groupRecord';

/**
 * A classic supply refuses a write by a `status` of 0, whatever else it says. The limit of its probe has no row, and goes back
 * as it came.
 */
export const generations = {
  classic: { isClassic: true, topics: { read: 'PowerGDRead', write: 'PowerGDWrite', reply: 'PowerGDReturn' } },
  second: { isClassic: false, topics: { read: 'APPWT', write: 'APPWT', reply: 'PROWT' } },
};
export type Generation = (typeof generations)['classic'];

interface FormPlan extends Generation {
  /** `model` and "F-C" of the supply that is read; nothing while they are unknown. */
  units(): Supply | undefined;
  /** The text that asks for a group. */
  read(group: number): string;
  /** The texts that store it. */
  write(group: number, record: GroupRecord): string[];
  /** What another phone has changed may be meant for one supply alone, or be another's: it is shown before it is written. */
  showsFirst?: () => boolean;
  /** What else is said there. */
  heard?: (report: Report) => void;
}

export class DataGroupForm {
  readonly state = watched({
    dangQianShuJuZu: 0,
    /** Raw, by position. Those of the group before stay in sight until the marked one is read. */
    values: new Draft<Readonly<Record<number, number>>>([]),
  });
  readonly keypad: Keypad;
  /** From Submit until the supply has the group, or refuses it. */
  readonly busy: Busy;
  private readonly link: GuestLink;
  private readonly answers: OwnAnswers;
  /** The last Submit: `record` takes the place of `before`. Whether it still goes on, `busy` tells. */
  private submit: { record: GroupRecord; before: GroupRecord; isSent?: true } = { record: [], before: [] };
  private stopDoubt?: () => void;

  constructor(
    private readonly screen: Screen<GuestParams>,
    readonly plan: FormPlan,
  ) {
    const { macAddress } = screen.params;
    this.keypad = new Keypad(screen);
    this.busy = new Busy(screen, { oneTimer: 'anew', toast: true });
    // The group that is marked when the text goes out.
    this.answers = new OwnAnswers(screen, () =>
      this.link.command(() => this.send('read', plan.read(this.state.dangQianShuJuZu))),
    );
    this.link = new GuestLink(screen, 'dataGroups', {
      tag: 'shujuzumonitor',
      connectQjMqtt: () => this.link.broker.subscribe(plan.topics.reply + macAddress, 1),
      reported: (report, way) => (report['method'] === 'gp_return' ? this.replied(report, way) : plan.heard?.(report)),
      // There a reply names no `method`.
      reports: { [generations.classic.topics.reply + macAddress]: report => this.replied(report, 1) },
      subscribed: () => this.answers.read(),
    });
    screen.whenShown(() => {
      this.link.open();
      this.link.whenLinked(() => this.answers.read(), { lacks: () => !this.isRead || this.busy.isAwaited });
    });
  }

  private send(topic: 'read' | 'write', text: string): void {
    this.answers.send(() => {
      this.link.nameSupply();
      this.link.broker.publish(this.plan.topics[topic] + this.screen.params.macAddress, text);
    });
  }

  /** What the rows show. A field that is missing here reads "--" and takes no entry. */
  get group(): Supply {
    return readGroup(Object.values(this.state.values.shown), this.plan.units());
  }

  /** The marked group is in sight. */
  get isRead(): boolean {
    return this.answers.state.isRead;
  }

  select(group: number): void {
    this.state.dangQianShuJuZu = group;
    this.state.values.drop();
    this.answers.read({});
  }

  /** Another supply is meant from now on: nothing of the last one stays in sight. */
  clear(): void {
    this.keypad.close();
    this.state.values = new Draft([]);
    this.select(this.state.dangQianShuJuZu);
  }

  edit(field: TypedField): void {
    const { group } = this;
    if (group[field] !== undefined) this.keypad.open(fieldKeypad(group, field, raw => this.store(field, raw)));
  }

  flipPowerOn(): void {
    const now = this.group['S-INI'];
    if (now !== undefined) this.store('S-INI', now === 0 ? 1 : 0);
  }

  private store(field: GroupField, raw: number): void {
    this.state.values.change({ [groupFields.indexOf(field)]: raw });
  }

  /** The group goes out whole, and another phone may have changed it since: it is read anew first. */
  xiuGaiShuJuZu(): void {
    const { shown, told } = this.state.values;
    this.stopDoubt?.();
    this.submit = { record: Object.values(shown), before: Object.values(told) };
    if (this.isRead) this.busy.command(this.link, () => this.answers.read());
    else this.end(false);
  }

  replied({ param, status }: Report, way: ConnType): void {
    if (!Array.isArray(param)) return;
    const { submit, plan } = this;
    const record = param.map(numberOf);
    const isOwn = this.answers.isOwn(record.join(), way);
    if (isOwn) this.state.values.reported(record);
    if (!this.busy.isAwaited) return;
    if (!submit.isSent) return isOwn ? this.writeOver(record) : undefined;
    const isRefused = plan.isClassic && is(status, 0);
    const isDone = !isRefused && isStored(submit, record);
    if (isOwn || isRefused || isDone) this.end(isDone);
  }

  private writeOver(told: GroupRecord): void {
    const isNews = told.join() !== this.submit.before.join();
    this.stopDoubt?.();
    // News may be another group, which somebody else has asked for. Then a second answer follows, or none if the own one was
    // lost: so news has to come anew.
    this.stopDoubt = this.screen.orderPause(isNews ? 3000 : 0, () => {
      if (!this.isRead || !this.busy.isAwaited) return;
      if (!isNews) return this.write();
      this.submit.before = told;
      this.answers.read();
    });
  }

  private write(): void {
    const { plan, submit } = this;
    const { dangQianShuJuZu: group, values } = this.state;
    const record = Object.values(values.shown);
    if (plan.showsFirst?.() && record.join() !== submit.record.join()) return this.end(false);
    if (!record.length || !record.every(Number.isSafeInteger) || !plan.write(group, record).length)
      return this.end(false);
    const sent = (this.submit = { record, before: Object.values(values.told), isSent: true });
    this.answers.expect(sent, answer => isStored(sent, answer.split(',').map(Number)));
    const send = () => {
      for (const order of plan.write(group, record)) this.send('write', order);
      this.send('read', plan.read(group));
    };
    sayIfLost(() => values.send(() => this.busy.command(this.link, send)));
  }

  private end(isDone: boolean): void {
    this.busy.answered();
    this.screen.toast(t(isDone ? 'SC1000349' : 'SC1000351'));
  }
}
