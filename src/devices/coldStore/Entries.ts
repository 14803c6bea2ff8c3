/** What is typed on a cold store's page: into a set point, or into the one dialog that is open. */
import { type Screen, watched } from '../../navigation/Screen';
import { keyboard } from '../../platform/input/keyboard';
import { t } from '../../shell/i18n';
import { Draft } from '../kit/entry/Draft';
import { PendingEdit } from '../kit/entry/PendingEdit';
import { bounded, decimalTextFilter, onWire } from '../kit/entry/typed';
import { turn } from '../kit/line/turn';
import { Unconfirmed } from '../kit/line/Unconfirmed';
import { is } from '../kit/readings/readings';
import type { ColdStoreLine } from './ColdStoreLine';
import { type Dialog, type Place, type SetPoint, setPoints, type Source, type Value } from './values';

type Entry = `${Source} ${number}`;
const entryOf = ({ from, at }: Place): Entry => `${from} ${at}`;

export class Entries {
  /** `jingGao` is the dialog's line in red: it stays until the dialog closes. */
  readonly state = watched({ dialog: undefined as Dialog | undefined, jingGao: '' });
  readonly pending: PendingEdit<SetPoint>;
  /** Only what the open dialog has changed: the rest is as it was reported last. */
  private readonly form = new Draft<Partial<Record<Entry, string>>>({});
  private readonly missed: Unconfirmed;

  constructor(
    private readonly screen: Screen,
    private readonly line: ColdStoreLine,
  ) {
    this.missed = new Unconfirmed(screen, () => this.askAgain());
    this.pending = new PendingEdit(screen, {
      filter: (method, text) => this.filtered(setPoints[method], text),
      commit(method, text) {
        const degrees = onWire(text);
        if (degrees !== undefined) line.paramSet(method, degrees);
      },
    });
  }

  /** While a dialog is open, its answer may have been lost with the line, or with a device that was away. */
  begin(): void {
    this.pending.open();
    this.line.link.whenLinked(() => this.ask(), { lacks: () => this.state.dialog?.query !== undefined });
  }

  private filtered({ bounds, warning }: Value, typed: string): string {
    const clean = decimalTextFilter(typed, { decimals: 1, negative: true });
    const text = bounded(clean, ...bounds);
    if (warning && text !== clean) this.state.jingGao = warning;
    if (!text) this.screen.toast(t('INDEXWENDU01不能为空'));
    return text;
  }

  /** For what the open dialog shows and no status tells. */
  private ask() {
    const query = this.state.dialog?.query;
    if (query) this.line.paramSetWithoutEnable(query, 0);
  }

  private askAgain(): void {
    const query = this.state.dialog?.query;
    if (!query || this.line.hasTold(query)) this.missed.told();
    else this.ask();
  }

  open(dialog: Dialog): void {
    const edited = this.pending.state.dangQianBianJiXiang;
    if (dialog.endsEdit && edited) {
      this.pending.drop(edited);
      keyboard.dismiss();
    }
    this.state.dialog = dialog;
    this.ask();
    this.missed.changed();
  }

  close(): void {
    Object.assign(this.state, { dialog: undefined, jingGao: '' });
    this.form.drop();
  }

  /** What a row shows, and what Confirm sends of it. Without one it takes no input. */
  textOf(place: Place): string | undefined {
    return this.form.changes[entryOf(place)] ?? this.line.textAt(place);
  }

  type(row: Value, text: string): void {
    if (this.textOf(row) !== undefined) this.form.change({ [entryOf(row)]: this.filtered(row, text) });
  }

  isOn({ toggle }: Value): boolean | undefined {
    const code = toggle && this.textOf(toggle);
    return code === undefined ? undefined : !is(code, 0);
  }

  /** It acts at once, whatever becomes of the dialog. */
  flip(row: Value): void {
    const on = this.isOn(row);
    if (!row.toggle || on === undefined) return;
    const { from, at, method } = row.toggle;
    const to = on ? 0 : 1;
    turn(this.screen, this.line.lists[from], at, to, () => this.line.paramSetWithoutEnable(method, to));
  }

  confirm(): void {
    const { dialog } = this.state;
    if (!dialog) return;
    const { rows, carried, command } = dialog;
    const texts = [...rows, ...(carried ? [carried] : [])].map(place => this.textOf(place));
    if (texts.includes(undefined)) return this.close();
    const numbers = texts.map(text => onWire(text ?? ''));
    const emptied = rows[numbers.indexOf(undefined)];
    if (emptied) return void (this.state.jingGao = emptied.empty ?? '');
    this.close();
    this.line.paramSet(command, numbers.length > 1 ? `[${numbers.join(',')}]` : numbers.join());
  }
}
