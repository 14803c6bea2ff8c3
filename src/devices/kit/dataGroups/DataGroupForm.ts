/** The form in which a data group is read, changed and written back. Its screen brings the line and the texts. */
import { type Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { ifLost } from '../../../shell/links/early';
import type { ConnType } from '../../../shell/links/lanLink';
import type { Report } from '../../../shell/links/report';
import { Draft } from '../entry/Draft';
import { Keypad } from '../entry/Keypad';
import type { DeviceLink } from '../line/DeviceLink';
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

/** One text about a group. */
type Send = () => void;

export interface FormPlan {
  /** A reply's `status` of 0 refuses a write, whatever it holds. */
  byStatus?: true;
  /** It has a row for the probe's limit; otherwise that goes back as it came. */
  probeRow?: true;
  link: Pick<DeviceLink, 'command'>;
  /** `model` and "F-C" of the supply that is read; nothing while they are unknown. */
  units(): Supply | undefined;
  read(group: number): Send;
  write(group: number, record: GroupRecord): Send[];
}

export class DataGroupForm {
  readonly state = watched({
    dangQianShuJuZu: 0,
    /** Raw, by position. Those of the group before stay in sight until the marked one is read. */
    values: new Draft<Readonly<Record<number, number>>>([]),
  });
  readonly keypad: Keypad;
  private readonly answers: OwnAnswers;
  /** What was written and has no answer yet. */
  private tiJiao?: { record: GroupRecord; before: GroupRecord; changes: object };

  constructor(
    private readonly screen: Screen,
    readonly plan: FormPlan,
  ) {
    this.keypad = new Keypad(screen);
    // The group that is marked when the text goes out.
    this.answers = new OwnAnswers(screen, () =>
      plan.link.command(() => this.answers.send(plan.read(this.state.dangQianShuJuZu))),
    );
  }

  /** What the rows show. A field that is missing here reads "--" and takes no entry. */
  get group(): Supply {
    return readGroup(Object.values(this.state.values.shown), this.plan.units());
  }

  /** The marked group is in sight. */
  get isRead(): boolean {
    return this.answers.state.isRead;
  }

  get isWaiting(): boolean {
    return !this.isRead || this.tiJiao !== undefined;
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
    const isRefused = plan.byStatus === true && is(status, 0);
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
    const texts = [...plan.write(group, record), plan.read(group)];
    const sent = { record, before: Object.values(values.told), changes: values.changes };
    this.answers.expect(sent, answer => isStored(sent, answer.split(',').map(Number)));
    plan.link.command(() => {
      this.tiJiao = sent;
      ifLost(
        () => (this.tiJiao = undefined),
        () => texts.forEach(text => this.answers.send(text, sent)),
      );
    });
  }
}
