/** What is typed on a cold store's page: into a set point, or into the one dialog that is open. */
import { observable } from 'mobx';

import { type Screen, watched } from '../../navigation/Screen';
import { keyboard } from '../../platform/input/keyboard';
import { t } from '../../shell/i18n';
import { PendingEdit } from '../kit/entry/PendingEdit';
import { bounded, decimalTextFilter, onWire } from '../kit/entry/typed';
import { is } from '../kit/readings/readings';
import type { ColdStoreLine } from './ColdStoreLine';
import { type Dialog, dialogs, type SetPoint, setPoints, type Source, type Value } from './values';

export class Entries {
  /** `jingGao` is the dialog's line in red: it stays until the dialog closes. */
  readonly state = watched({ dialog: undefined as Dialog | undefined, jingGao: '' });
  readonly pending: PendingEdit<SetPoint>;
  private readonly typed = observable.map<Value, string>(undefined, { deep: false });

  constructor(
    private readonly screen: Screen,
    private readonly line: ColdStoreLine,
  ) {
    this.pending = new PendingEdit(screen, {
      filter: (method, text) => this.filtered(setPoints[method], text),
      commit(method, text) {
        const degrees = onWire(text);
        if (degrees !== undefined) line.paramSet(method, degrees);
      },
    });
  }

  private filtered({ bounds, warning }: Value, typed: string): string {
    const clean = decimalTextFilter(typed, { decimals: 1, negative: true });
    const text = bounded(clean, ...bounds);
    if (warning && text !== clean) this.state.jingGao = warning;
    if (!text) this.screen.toast(t('INDEXWENDU01不能为空'));
    return text;
  }

  open(dialog: Dialog): void {
    if (dialog.query) this.line.paramSetWithoutEnable(dialog.query, 0);
    if (dialog.startsAnew) this.forget(dialog);
    const edited = this.pending.state.dangQianBianJiXiang;
    if (dialog.endsEdit && edited) {
      this.pending.drop(edited);
      keyboard.dismiss();
    }
    this.state.dialog = dialog;
  }

  close(): void {
    Object.assign(this.state, { dialog: undefined, jingGao: '' });
  }

  /** A list has been reported anew. */
  replaced(list: Source): void {
    for (const dialog of Object.values<Dialog>(dialogs))
      if (!dialog.startsAnew && dialog.rows.some(({ from }) => from === list)) this.forget(dialog);
  }

  private forget({ rows }: Dialog) {
    for (const row of rows) this.typed.delete(row);
  }

  /** What a row shows, and what Confirm sends of it. Without one it takes no input. */
  textOf(row: Value): string | undefined {
    return this.typed.get(row) ?? this.line.textAt(row);
  }

  type(row: Value, text: string): void {
    if (this.textOf(row) !== undefined) this.typed.set(row, this.filtered(row, text));
  }

  isOn({ from, toggle }: Value): boolean | undefined {
    const code = toggle && this.line.textAt({ from, at: toggle.at });
    return code === undefined ? undefined : !is(code, 0);
  }

  /** The switch moves with the device's answer. */
  flip(row: Value): void {
    const on = this.isOn(row);
    if (row.toggle && on !== undefined) this.line.paramSetWithoutEnable(row.toggle.method, on ? 0 : 1);
  }

  confirm(): void {
    const { dialog } = this.state;
    if (!dialog) return;
    const { rows, carried, command } = dialog;
    const texts = [...rows.map(row => this.textOf(row)), ...(carried ? [this.line.textAt(carried)] : [])];
    if (texts.includes(undefined)) return this.close();
    const numbers = texts.map(text => onWire(text ?? ''));
    const emptied = rows[numbers.indexOf(undefined)];
    if (emptied) return void (this.state.jingGao = emptied.empty ?? '');
    this.close();
    this.forget(dialog);
    this.line.paramSet(command, numbers.length > 1 ? `[${numbers.join(',')}]` : numbers.join());
  }
}
