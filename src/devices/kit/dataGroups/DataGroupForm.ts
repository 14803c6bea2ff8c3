/** The form in which a data group is read, changed and written back. Its screen brings the line and the texts. */
import { type Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import type { ConnType } from '../../../shell/links/lanLink';
import type { Report } from '../../../shell/links/report';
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
import { OpenQuestions, type Question } from './OpenQuestions';

/** Nobody waits longer for an answer, nor for one behind another that may not have been it. */
const answerTakes = 10_000;
const nextAnswerTakes = 3000;

/** How the editors differ. */
export interface FormRules {
  /** A reply's `status` of 0 refuses a write, whatever it holds. */
  byStatus?: true;
  /** It has a row for the probe's limit; otherwise that goes back as it came. */
  probeRow?: true;
  /** Between a tap on a group and its reply, Submit writes what is shown into the new group; otherwise it refuses. */
  writesShown?: true;
}

export interface FormPlan extends FormRules {
  link: Pick<DeviceLink, 'command'>;
  /** `model` and "F-C" of the supply that is read; nothing while they are unknown. */
  units(): Supply | undefined;
  /** These two publish their texts, and tell `asked` of each that has left. The write tells whether all have. */
  read(group: number): void;
  write(group: number, record: GroupRecord): boolean;
}

export class DataGroupForm {
  readonly state = watched({ dangQianShuJuZu: 0, record: [] as GroupRecord });
  readonly keypad: Keypad;
  /** The record in sight is still that of the group before. */
  private isStale = false;
  private readonly questions = new OpenQuestions<Question & { submit: number }>();
  /** How often Submit has sent something. */
  private submits = 0;
  /** What has gone out last, until the device has told what it holds. */
  private isTiJiao: { group: number; record: GroupRecord; before: GroupRecord } | undefined;
  /** The selected group as the device told it. */
  private reported: GroupRecord = [];
  private stopAsking: (() => void) | undefined;

  constructor(
    private readonly screen: Screen,
    readonly plan: FormPlan,
  ) {
    this.keypad = new Keypad(screen);
  }

  /** What the rows show. A field that is missing here reads "--" and takes no entry. */
  get group(): Supply {
    return readGroup(this.state.record, this.plan.units());
  }

  /** What was asked for last is not in sight yet. */
  get isWaiting(): boolean {
    return this.isStale || !this.state.record.length;
  }

  /** Asks for the group that is selected when the text goes out, and again until it is there. */
  powerGDRead(): void {
    this.askAgainIn(answerTakes);
    this.plan.link.command(() => this.plan.read(this.state.dangQianShuJuZu));
  }

  private askAgainIn(ms: number): void {
    this.stopAsking?.();
    this.stopAsking = this.screen.limit(ms, () => this.powerGDRead());
  }

  asked(question: Question): void {
    this.questions.asked({ ...question, submit: this.submits });
  }

  select(group: number): void {
    this.state.dangQianShuJuZu = group;
    this.isStale = true;
    this.reported = [];
    this.powerGDRead();
  }

  /** Another supply is meant from now on: nothing of the last one stays in sight, or can be written. */
  clear(): void {
    this.keypad.close();
    this.state.record = [];
    this.reported = [];
    this.isTiJiao = undefined;
  }

  /** A record that may be that of another group or slave stays out of the form, from where Submit would write it. */
  replied({ param, status }: Report, way: ConnType): void {
    if (!Array.isArray(param)) return;
    const record = param.map(numberOf);
    const questions = this.questions.answeredBy(record, way);
    const isRefused = this.plan.byStatus === true && is(status, 0);
    if (this.isTiJiao && !isRefused && isStored(this.isTiJiao, record)) this.submitted('SC1000349');
    if (questions.every(question => this.isMeant(question))) this.take(record);
    if (this.isWaiting || this.isTiJiao) this.askAgainIn(nextAnswerTakes);
    else this.stopAsking?.();
  }

  /** While a write is open, what was asked before it tells nothing. */
  private isMeant({ group, submit, isReadable }: Question & { submit: number }): boolean {
    const isOlder = this.isTiJiao !== undefined && submit < this.submits;
    return group === this.state.dangQianShuJuZu && !isOlder && (isReadable?.() ?? true);
  }

  private take(record: GroupRecord): void {
    this.state.record = this.reported = record;
    this.isStale = false;
    if (this.isTiJiao) this.submitted('SC1000351');
  }

  private submitted(result: 'SC1000349' | 'SC1000351'): void {
    const isInSight = this.isTiJiao?.group === this.state.dangQianShuJuZu;
    this.isTiJiao = undefined;
    if (isInSight || result === 'SC1000349') this.screen.toast(t(result));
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
    this.state.record = this.state.record.map((old, position) => (groupFields[position] === field ? raw : old));
  }

  xiuGaiShuJuZu(): void {
    const { record, dangQianShuJuZu: group } = this.state;
    const { link, writesShown } = this.plan;
    if (!record.length || !record.every(Number.isSafeInteger) || (this.isStale && !writesShown))
      return this.screen.toast(t('SC1000351'));
    const send = () => {
      this.submits++;
      this.askAgainIn(answerTakes);
      this.isTiJiao = this.plan.write(group, record) ? { group, record, before: this.reported } : undefined;
      this.plan.read(group);
    };
    // Another group may have been tapped while the broker was away.
    link.command(send, () => this.xiuGaiShuJuZu());
  }
}
