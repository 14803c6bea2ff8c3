/** Brings a program into the device's store, a new one under a number that is free at that moment, and then goes back. */
import type { Screen } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { Busy } from '../../kit/line/Busy';
import { numberOf } from '../../kit/readings/numberOf';
import { at, is, textOf } from '../../kit/readings/readings';
import type { Kind } from '../kinds/kind';
import { freeNumber } from '../kinds/program';
import { ProgramLink } from '../ProgramLink';
import type { ProgramParams } from '../sides';

/** The slots behind the switch, which goes off by itself when a program has run once. */
const isSame = (one: unknown[], other: unknown[]) => JSON.stringify(one.slice(3)) === JSON.stringify(other.slice(3));

export class Saving {
  /** From the tap to the device's word, or for ten seconds. */
  readonly busy: Busy;
  readonly link: ProgramLink;
  /** The numbers in use, as far as was heard. */
  private taken: Set<number>;
  /** A new program's row, while the device is asked for its list. */
  private unnumbered: unknown[] | undefined;
  private sent: unknown[] = [];
  /** How often its number was written since, by whomever. */
  private writes = 0;
  private isStored = false;
  /** It has gone to a second number: somebody else had taken the first. */
  private hasMoved = false;
  private backParam: unknown[] | undefined;
  private backInterval: (() => void) | undefined;

  constructor(
    private readonly screen: Screen<ProgramParams & { taken: readonly number[] }>,
    private readonly kind: Kind,
    private isNew: boolean,
    /** What stands in the form. */
    private readonly shown: () => unknown[],
    counted: (param: unknown[]) => void,
  ) {
    this.busy = new Busy(screen, { oneTimer: 'anew', toast: true });
    this.taken = new Set(screen.params.taken);
    this.link = new ProgramLink(screen, kind.side, {
      tag: `${kind.methods.write} editor`,
      listed: rows => this.listed(rows),
      replies: { [kind.methods.write]: param => this.written(param), rAiTotal: counted },
    });
  }

  private get isUnderWay(): boolean {
    return this.busy.state.kaiGuanZheZhao;
  }

  /** An impatient hand would add a new one twice. */
  save(): void {
    if (this.isUnderWay) return;
    const row = this.shown();
    if (!this.isNew) return this.write(row, this.sent[0]);
    const { read } = this.kind.methods;
    this.unnumbered = row;
    this.isStored = this.hasMoved = false;
    this.busy.caoZuoZhongEnable();
    this.link.commandToAsk([read, [this.kind.type]]);
  }

  private write(row: unknown[], number = row[0]): void {
    this.unnumbered = undefined;
    this.isStored = false;
    this.sent = [number, ...row.slice(1)];
    this.busy.caoZuoZhongEnable();
    this.link.commonArrayMessage([this.kind.methods.write, this.sent], () => this.awaitReply());
  }

  /** Without a time-out. What came before the write answers somebody else: the list's switch has the same method. */
  private awaitReply(): void {
    this.backInterval?.();
    this.backParam = undefined;
    this.writes = 0;
    this.backInterval = this.screen.every(100, () => {
      if (!this.backParam) return;
      const [, , code] = this.backParam;
      this.backInterval?.();
      if (is(code, 0)) return this.stored();
      this.busy.answered();
      alert('', `edit error, code : ${textOf(code) ?? '--'}`);
    });
  }

  private written(param: unknown[]): void {
    const [, id, code] = param;
    if (is(code, 0)) this.taken.add(numberOf(id));
    if (!is(id, numberOf(this.sent[0]))) return;
    this.backParam = param;
    this.writes++;
  }

  /** Two phones that save at the same moment have found the same number free, so the list has the last word. */
  private stored(): void {
    this.readAnew();
    this.isStored = true;
    if (this.isNew) this.screen.later(2000, () => this.isStored && this.leave());
    else this.leave();
  }

  private listed([header, ...rows]: unknown[]): void {
    if (!is(at(header, 0), this.kind.type)) return;
    this.taken = new Set(rows.map(row => numberOf(at(row, 0))));
    if (!this.isUnderWay) return;
    const { sent, unnumbered } = this;
    const there = rows.find(row => is(at(row, 0), numberOf(sent[0])));
    const isOwn = Array.isArray(there) && isSame(there, sent);
    // What went out before may have been stored, and its answer lost.
    const { isAwaited } = this.busy;
    if (unnumbered) return isAwaited ? this.write(unnumbered, isOwn ? sent[0] : freeNumber(this.taken)) : undefined;
    if (!this.isStored) return;
    // Once at most: a device may store it changed, and be heard twice.
    if (isAwaited && there && !isOwn && this.writes > 1 && !this.hasMoved) {
      this.hasMoved = true;
      this.write(sent, freeNumber(this.taken));
    } else this.leave();
  }

  /** Not with what was typed since: the next Save writes that over what is stored now. */
  private leave(): void {
    this.busy.answered();
    this.isNew = this.isStored = false;
    if (isSame(this.shown(), this.sent)) this.screen.place.close();
  }

  /** Who leaves earlier has saved all the same. */
  closed(): void {
    if (!this.isUnderWay) return;
    if (this.unnumbered && this.busy.isAwaited) this.write(this.unnumbered, freeNumber(this.taken));
    this.readAnew();
  }

  /** For the screens beneath. */
  private readAnew(): void {
    const { methods, type, side } = this.kind;
    this.link.ask([methods.read, [type]]);
    if (side.editorRecounts) this.link.ask(['rAiTotal']);
  }
}
