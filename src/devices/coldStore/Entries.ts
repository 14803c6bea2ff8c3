/** What is typed on a cold store's page: into a set point, or into the one dialog that is open. */
import { type Screen, observableState } from '../../navigation/Screen';
import { keyboard } from '../../platform/input/keyboard';
import { t } from '../../shell/i18n';
import { Draft } from '../kit/entry/Draft';
import { PendingEdit } from '../kit/entry/PendingEdit';
import { clampText, decimalTextFilter, toWireNumber } from '../kit/entry/numberText';
import { setOptimistically } from '../kit/link/setOptimistically';
import { PendingConfirmation } from '../kit/link/PendingConfirmation';
import { isCode } from '../kit/readings/readings';
import type { ColdStoreLink } from './ColdStoreLink';
import { type Dialog, type ListPosition, type SetPoint, setPoints, type ListName, type SettingField } from './values';

type FieldKey = `${ListName} ${number}`;
const toFieldKey = ({ list, position }: ListPosition): FieldKey => `${list} ${position}`;

export class Entries {
  /** `jingGao` is the dialog's line in red: it stays until the dialog closes. */
  readonly state = observableState({ dialog: undefined as Dialog | undefined, jingGao: '' });
  readonly pendingEdit: PendingEdit<SetPoint>;
  /** Only what the open dialog has changed: the rest is as it was reported last. */
  private readonly form = new Draft<Partial<Record<FieldKey, string>>>({});
  private readonly pendingQuery: PendingConfirmation;

  constructor(
    private readonly screen: Screen,
    private readonly link: ColdStoreLink,
  ) {
    this.pendingQuery = new PendingConfirmation(screen, () => this.retryQuery());
    this.pendingEdit = new PendingEdit(screen, {
      filter: (method, text) => this.filterInput(setPoints[method], text),
      commit(method, text) {
        const degrees = toWireNumber(text);
        if (degrees !== undefined) link.paramSet(method, degrees);
      },
    });
  }

  /** While a dialog is open, its answer may have been lost with the line, or with a device that was away. */
  start(): void {
    this.pendingEdit.open();
    this.link.deviceLink.onConnected(() => this.querySettings(), {
      needsData: () => this.state.dialog?.query !== undefined,
    });
  }

  private filterInput({ bounds, warning }: SettingField, input: string): string {
    const filteredInput = decimalTextFilter(input, { decimals: 1, negative: true });
    const text = clampText(filteredInput, ...bounds);
    if (warning && text !== filteredInput) this.state.jingGao = warning;
    if (!text) this.screen.toast(t('INDEXWENDU01不能为空'));
    return text;
  }

  /** For what the open dialog shows and no status tells. */
  private querySettings() {
    const query = this.state.dialog?.query;
    if (query) this.link.paramSetWithoutEnable(query, 0);
  }

  private retryQuery(): void {
    const query = this.state.dialog?.query;
    if (!query || this.link.hasReported(query)) this.pendingQuery.markConfirmed();
    else this.querySettings();
  }

  open(dialog: Dialog): void {
    const editedField = this.pendingEdit.state.dangQianBianJiXiang;
    if (dialog.endsPendingEdit && editedField) {
      this.pendingEdit.discard(editedField);
      keyboard.dismiss();
    }
    this.state.dialog = dialog;
    this.querySettings();
    this.pendingQuery.markSent();
  }

  close(): void {
    Object.assign(this.state, { dialog: undefined, jingGao: '' });
    this.form.clearChanges();
  }

  /** What a row shows, and what Confirm sends of it. Without one it takes no input. */
  fieldText(position: ListPosition): string | undefined {
    return this.form.changes[toFieldKey(position)] ?? this.link.reportedText(position);
  }

  changeField(row: SettingField, text: string): void {
    if (this.fieldText(row) !== undefined) this.form.change({ [toFieldKey(row)]: this.filterInput(row, text) });
  }

  isOn({ toggle }: SettingField): boolean | undefined {
    const code = toggle && this.fieldText(toggle);
    return code === undefined ? undefined : !isCode(code, 0);
  }

  /** It acts at once, whatever becomes of the dialog. */
  toggleSwitch(row: SettingField): void {
    const wasOn = this.isOn(row);
    if (!row.toggle || wasOn === undefined) return;
    const { list, position, method } = row.toggle;
    const newValue = wasOn ? 0 : 1;
    setOptimistically(this.screen, this.link.lists[list], position, newValue, () =>
      this.link.paramSetWithoutEnable(method, newValue),
    );
  }

  confirm(): void {
    const { dialog } = this.state;
    if (!dialog) return;
    const { rows, extraValue, command } = dialog;
    const texts = [...rows, ...(extraValue ? [extraValue] : [])].map(position => this.fieldText(position));
    if (texts.includes(undefined)) return this.close();
    const numbers = texts.map(text => toWireNumber(text ?? ''));
    const emptyRow = rows[numbers.indexOf(undefined)];
    if (emptyRow) return void (this.state.jingGao = emptyRow.emptyWarning ?? '');
    this.close();
    this.link.paramSet(command, numbers.length > 1 ? `[${numbers.join(',')}]` : numbers.join());
  }
}
