/** The form in which a data group is read, changed and written back. Its screen brings the line and the texts. */
import { type Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { ifLost } from '../../../shell/links/early';
import type { ConnType } from '../../../shell/links/lanLink';
import type { Report } from '../../../shell/links/report';
import { Draft } from '../entry/Draft';
import { Keypad } from '../entry/Keypad';
import type { DeviceLink } from '../line/DeviceLink';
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

/** In ms: nobody waits longer for an answer. */
const answerTakes = 10_000;
/** So long after an answer another one may turn out to be the right one. */
const doubtTakes = 3000;
/** After the last answer to a write that seems to have failed. */
const failureTakes = 500;

export interface GroupText {
  /** Texts about the same group of the same supply are answered by the same record, which names neither. */
  about: string;
  send: () => void;
}

export interface FormPlan {
  /** A reply's `status` of 0 refuses a write, whatever it holds. */
  byStatus?: true;
  /** It has a row for the probe's limit; otherwise that goes back as it came. */
  probeRow?: true;
  link: Pick<DeviceLink, 'command'>;
  /** `model` and "F-C" of the supply that is read; nothing while they are unknown. */
  units(): Supply | undefined;
  read(group: number): GroupText;
  write(group: number, record: GroupRecord): GroupText[];
}

/**
 * Every phone hears what any of them has asked for. So an answer counts only while a text of this form waits for it, and
 * nothing else that waits is about another group. If one that differs comes right after it, nobody knows which was meant:
 * the group is not read, and is asked for again after a moment that differs too, or two phones would go on for ever.
 */
export class DataGroupForm {
  readonly state = watched({
    dangQianShuJuZu: 0,
    /** Raw, by position. Those of the group before stay in sight until the marked one is read. */
    values: new Draft<Readonly<Record<number, number>>>([]),
    isRead: false,
  });
  readonly keypad: Keypad;
  /** A write waits for its answer. */
  private isTiJiao = false;
  /** Since then the group has been asked for by itself. */
  private isAskedAgain = false;
  /** What was written last. */
  private sent?: { record: GroupRecord; before: GroupRecord; changes: object };
  /** In the order in which they have left. */
  private unanswered: readonly GroupText[] = [];
  /** Nothing while no answer is meant for this form. */
  private stopListening?: () => void;
  /** A supply may answer on two: the first counts. */
  private way?: ConnType;

  constructor(
    private readonly screen: Screen,
    readonly plan: FormPlan,
  ) {
    this.keypad = new Keypad(screen);
  }

  /** What the rows show. A field that is missing here reads "--" and takes no entry. */
  get group(): Supply {
    return readGroup(Object.values(this.state.values.shown), this.plan.units());
  }

  get isWaiting(): boolean {
    return !this.state.isRead || this.isTiJiao;
  }

  /** Asks for the group that is marked when the text goes out, and again until it is there. */
  powerGDRead(): void {
    this.listen(answerTakes);
    this.plan.link.command(() => this.send(this.plan.read(this.state.dangQianShuJuZu)));
  }

  private listen(ms: number): void {
    this.stopListening?.();
    this.stopListening = this.screen.limit(ms, () => {
      this.stopListening = this.way = undefined;
      this.unanswered = [];
      this.isAskedAgain = true;
      if (this.isWaiting) this.powerGDRead();
    });
  }

  private send(text: GroupText): void {
    const lost = () => {
      this.unanswered = this.unanswered.filter(other => other !== text);
      this.isTiJiao = false;
    };
    this.unanswered = [...this.unanswered, text];
    ifLost(lost, text.send);
  }

  select(group: number): void {
    this.state.dangQianShuJuZu = group;
    this.state.values.drop();
    this.state.isRead = false;
    this.powerGDRead();
  }

  /** Another supply is meant from now on: nothing of the last one stays in sight. */
  clear(): void {
    this.keypad.close();
    this.state.values = new Draft([]);
    this.select(this.state.dangQianShuJuZu);
  }

  replied({ param, status }: Report, way: ConnType): void {
    if (!Array.isArray(param) || !this.stopListening || way !== (this.way ??= way)) return;
    const { state, plan, sent, isWaiting, unanswered } = this;
    const { values } = state;
    const record = param.map(numberOf);
    const isRefused = plan.byStatus === true && is(status, 0);
    if (this.isTiJiao && !isRefused && isStored(sent!, record)) this.submitted('SC1000349');
    this.unanswered = unanswered.slice(1);
    const isNew = record.join() !== Object.values(values.told).join();
    if (!isWaiting && !isNew) return;

    const { about } = plan.read(state.dangQianShuJuZu);
    const isMeant = unanswered.length > 0 && unanswered.every(text => text.about === about);
    // Those to an earlier write or to another phone may come first: whether this one has failed is asked by itself.
    const isSure = !this.isTiJiao || isRefused || this.isAskedAgain;
    state.isRead = isWaiting && isMeant && isSure;
    const pause = this.isTiJiao && !this.unanswered.length ? failureTakes : doubtTakes;
    this.listen(state.isRead ? doubtTakes : pause * (1 + Math.random()));
    if (!state.isRead) return;
    // What was changed since still stands there for the next Submit.
    if (values.changes === sent?.changes) values.drop();
    values.reported(record);
    if (this.isTiJiao) this.submitted('SC1000351');
  }

  private submitted(result: 'SC1000349' | 'SC1000351'): void {
    this.isTiJiao = false;
    this.screen.toast(t(result));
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
    const { dangQianShuJuZu: group, values, isRead } = this.state;
    const record = Object.values(values.shown);
    if (!isRead || !record.length || !record.every(Number.isSafeInteger)) return this.screen.toast(t('SC1000351'));
    const texts = [...plan.write(group, record), plan.read(group)];
    const sent = { record, before: Object.values(values.told), changes: values.changes };
    plan.link.command(() => {
      this.sent = sent;
      this.isTiJiao = true;
      this.isAskedAgain = false;
      this.listen(answerTakes);
      texts.forEach(text => this.send(text));
    });
  }
}
