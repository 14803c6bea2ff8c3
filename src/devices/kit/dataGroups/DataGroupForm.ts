/** The form in which a data group is read, changed and written back, always over the broker. Its screen brings the texts. */
import { type Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { ifLost } from '../../../shell/links/early';
import type { ConnType } from '../../../shell/links/lanLink';
import type { Report } from '../../../shell/links/report';
import { Draft } from '../entry/Draft';
import { Keypad } from '../entry/Keypad';
import { GuestLink, type GuestParams } from '../line/GuestLink';
import { OwnAnswers } from '../line/OwnAnswers';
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
}

export class DataGroupForm {
  readonly state = watched({
    dangQianShuJuZu: 0,
    /** Raw, by position. Those of the group before stay in sight until the marked one is read. */
    values: new Draft<Readonly<Record<number, number>>>([]),
  });
  readonly keypad: Keypad;
  private readonly link: GuestLink;
  private readonly answers: OwnAnswers;
  /** What was written and has no answer yet. */
  private tiJiao?: { record: GroupRecord; before: GroupRecord; changes: object };

  constructor(
    private readonly screen: Screen<GuestParams>,
    readonly plan: FormPlan,
  ) {
    const { macAddress } = screen.params;
    this.keypad = new Keypad(screen);
    // The group that is marked when the text goes out.
    this.answers = new OwnAnswers(screen, () =>
      this.link.command(() => this.send('read', plan.read(this.state.dangQianShuJuZu))),
    );
    this.link = new GuestLink(screen, 'dataGroups', {
      tag: 'shujuzumonitor',
      connectQjMqtt: () => this.link.broker.subscribe(plan.topics.reply + macAddress, 1),
      reported: (report, way) => report['method'] === 'gp_return' && this.replied(report, way),
      // There a reply names no `method`.
      reports: { [generations.classic.topics.reply + macAddress]: report => this.replied(report, 1) },
      subscribed: () => this.powerGDRead(),
    });
    screen.whenShown(() => {
      this.link.open();
      this.link.whenLinked(() => this.powerGDRead(), { lacks: () => !this.isRead || this.tiJiao !== undefined });
    });
  }

  private send(topic: 'read' | 'write', text: string, about?: object): void {
    this.answers.send(() => {
      this.link.nameSupply();
      this.link.broker.publish(this.plan.topics[topic] + this.screen.params.macAddress, text);
    }, about);
  }

  /** What the rows show. A field that is missing here reads "--" and takes no entry. */
  get group(): Supply {
    return readGroup(Object.values(this.state.values.shown), this.plan.units());
  }

  /** The marked group is in sight. */
  get isRead(): boolean {
    return this.answers.state.isRead;
  }

  powerGDRead(): void {
    this.answers.read();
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

  replied({ param, status }: Report, way: ConnType): void {
    if (!Array.isArray(param)) return;
    const { tiJiao: sent, plan } = this;
    const { values } = this.state;
    const record = param.map(numberOf);
    const isOwn = this.answers.isOwn(record.join(), way);
    if (isOwn) {
      // What was changed since still stands there for the next Submit.
      if (values.changes === sent?.changes) values.drop();
      values.reported(record);
    }
    const isRefused = plan.isClassic && is(status, 0);
    const isDone = sent && !isRefused && isStored(sent, record);
    if (!sent || !(isOwn || isRefused || isDone)) return;
    this.tiJiao = undefined;
    this.screen.toast(t(isDone ? 'SC1000349' : 'SC1000351'));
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

  /** What goes out is what was tapped: another group may be marked before the line is up. */
  xiuGaiShuJuZu(): void {
    const { plan } = this;
    const { dangQianShuJuZu: group, values } = this.state;
    const record = Object.values(values.shown);
    if (!this.isRead || !record.length || !record.every(Number.isSafeInteger)) return this.screen.toast(t('SC1000351'));
    const [orders, question] = [plan.write(group, record), plan.read(group)];
    const sent = { record, before: Object.values(values.told), changes: values.changes };
    this.answers.expect(sent, answer => isStored(sent, answer.split(',').map(Number)));
    this.link.command(() => {
      this.tiJiao = sent;
      ifLost(
        () => (this.tiJiao = undefined),
        () => {
          for (const order of orders) this.send('write', order, sent);
          this.send('read', question, sent);
        },
      );
    });
  }
}
