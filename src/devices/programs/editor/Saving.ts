/**
 * Brings a program into the device's store and then goes back. The device is asked for its list first: a new one takes a number
 * that is free at that moment, and of a stored one only what was changed here goes over what others have saved since.
 */
import { compareStructural } from 'mobx';

import type { Screen } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { Busy } from '../../kit/line/Busy';
import { numberOf } from '../../kit/readings/numberOf';
import { at, is, textOf } from '../../kit/readings/readings';
import type { Kind } from '../kinds/kind';
import { changesIn, freeNumber, type Program, programOf, savedRow } from '../kinds/program';
import { ProgramLine } from '../ProgramLine';
import type { ProgramParams } from '../sides';

export interface EditorParams extends ProgramParams {
  item: Program;
  /** The number that it is stored under; a new one gets another if this is in use by then. */
  index: number;
  /** For a new one: the numbers in use when it was begun. */
  taken: readonly number[];
  /** Tells the list beneath what was written: its own answer may come later, or never. */
  saved: (row: readonly unknown[], isStored: boolean) => void;
}

/** The slots behind the switch, which goes off by itself when a program has run once. */
const isSame = (one: readonly unknown[], other: readonly unknown[]) => compareStructural(one.slice(3), other.slice(3));

export class Saving {
  /** From the tap to the device's word, or for ten seconds. */
  readonly busy: Busy;
  readonly line: ProgramLine;
  /** The numbers in use, as far as was heard. */
  private taken: Set<number>;
  /** Nobody has stored it yet, or somebody else has deleted it. */
  private isNew: boolean;
  private step: 'asks' | 'writes' | 'stored' | undefined;
  /** What stood in the form at opening, then at the last Save. */
  private form: Program;
  /** The form as it was opened or last stored, without what is under way: what stands there otherwise was changed here. */
  private told: Partial<Program>;
  /** What was written last; before that, the row that the form began with. */
  private sent: readonly unknown[];
  /** How often its number was written since, by whomever. */
  private writes = 0;

  constructor(
    private readonly screen: Screen<EditorParams>,
    private readonly kind: Kind,
    /** What stands in the form. */
    private readonly shown: () => Program,
    counted: (param: unknown[]) => void,
  ) {
    this.busy = new Busy(screen, { oneTimer: 'anew', toast: true });
    this.taken = new Set(screen.params.taken);
    this.form = shown();
    this.told = { ...this.form };
    this.sent = this.form.origin;
    this.isNew = !this.sent.length;
    this.line = new ProgramLine(screen, kind.side, {
      tag: `${kind.methods.write} editor`,
      listed: rows => this.listed(rows),
      replies: { [kind.methods.write]: param => this.written(param), rAiTotal: counted },
    });
  }

  /** An impatient hand would add a new one twice. */
  save(): void {
    if (this.busy.state.kaiGuanZheZhao) return;
    this.form = this.shown();
    this.step = 'asks';
    this.busy.caoZuoZhongEnable();
    const question = [this.kind.methods.read, [this.kind.type]] as const;
    this.line.commandToAsk(question);
    // The device may have missed it, or its answer was lost.
    this.screen.later(3000, () => this.step === 'asks' && this.busy.isAwaited && this.line.ask(question, 1));
  }

  /** What is new, or stands as it was opened, goes out as the form reads, which may round it. */
  private write(there: unknown = this.sent): void {
    const { kind, form, told, sent, isNew } = this;
    const now = isNew || there === form.origin ? undefined : programOf(kind, there);
    const changes = changesIn(form, told);
    for (const name of Object.keys(changes)) delete told[name as keyof Program];
    const id = isNew ? freeNumber(this.taken) : numberOf(sent[0]);
    this.sent = savedRow(kind, { ...form, ...now, ...changes, id });
    this.step = 'writes';
    this.writes = 0;
    this.busy.caoZuoZhongEnable();
    this.line.commonArrayMessage([kind.methods.write, this.sent]);
  }

  /** However late. What came before the write answers somebody else: the list's switch has the same method. */
  private written([, id, code]: unknown[]): void {
    if (is(code, 0)) this.taken.add(numberOf(id));
    if (!is(id, numberOf(this.sent[0]))) return;
    this.writes++;
    if (this.step !== 'writes' || this.writes > 1) return;
    // A second phone that has found the same number free needs a moment to write there too.
    if (is(code, 0)) return void this.screen.later(100, () => this.stored());
    this.step = undefined;
    this.busy.answered();
    alert('', `edit error, code : ${textOf(code) ?? '--'}`);
  }

  /** Two phones that save at the same moment have found the same number free, so the list has the last word. */
  private stored(): void {
    this.readAnew();
    this.step = 'stored';
    if (this.isNew) this.screen.later(2000, () => this.step === 'stored' && this.leave());
    else this.leave();
  }

  private listed([header, ...rows]: unknown[]): void {
    if (!is(at(header, 0), this.kind.type)) return;
    this.taken = new Set(rows.map(row => numberOf(at(row, 0))));
    const { sent, step } = this;
    const there = rows.find(row => is(at(row, 0), numberOf(sent[0])));
    const isOwn = Array.isArray(there) && isSame(there, sent);
    // What went out before may have been stored, and its answer lost.
    if (!step || step === 'asks') this.isNew = !there || (this.isNew && !isOwn);
    // The form of a Save that has begun since is not what is listed.
    if (isOwn && step !== 'asks') this.told = { ...this.form };
    const { isAwaited } = this.busy;
    if (step === 'asks' && isAwaited) return this.write(isOwn ? sent : there);
    if (step !== 'stored' || !this.busy.state.kaiGuanZheZhao) return;
    // Once at most: a device may store it changed, and be heard twice.
    if (!isAwaited || !there || isOwn || this.writes < 2) return this.leave();
    this.write();
    this.isNew = false;
  }

  /** Not with what was typed since: the next Save writes that over what is stored now. */
  private leave(): void {
    this.busy.answered();
    this.isNew = false;
    this.step = undefined;
    if (compareStructural(this.shown(), this.form)) this.screen.place.close();
  }

  /** Who leaves earlier has saved all the same. */
  closed(): void {
    if (!this.busy.state.kaiGuanZheZhao) return;
    if (this.step === 'asks' && this.busy.isAwaited) this.write();
    this.readAnew();
  }

  /** For the screens beneath. */
  private readAnew(): void {
    const { methods, type, side } = this.kind;
    if (this.step !== 'asks') this.screen.params.saved?.(this.sent, this.writes > 0);
    this.line.ask([methods.read, [type]]);
    if (side.editorRecounts) this.line.ask(['rAiTotal']);
  }
}
