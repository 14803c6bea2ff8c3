/** Edits the values of a cold store: the set points directly on its screen, and the other values in dialogs. */
import { type Screen, observableState } from '../../navigation/Screen';
import { keyboard } from '../../platform/input/keyboard';
import { t } from '../../shell/i18n';
import { Draft } from '../kit/entry/Draft';
import { PendingEdit, type RejectedText } from '../kit/entry/PendingEdit';
import { clampNumberText, decimalTextFilter, formatNumberForCommand } from '../kit/entry/numberText';
import { setOptimistically } from '../kit/link/setOptimistically';
import { PendingConfirmation } from '../kit/link/PendingConfirmation';
import { equalsCode } from '../kit/readings/readings';
import type { ColdStoreLink } from './ColdStoreLink';
import {
  type Dialog,
  type ListPosition,
  type SetPoint,
  setPoints,
  type ListName,
  type SettingField,
} from './settingFields';

type FieldKey = `${ListName} ${number}`;
const toFieldKey = ({ list, position }: ListPosition): FieldKey => `${list} ${position}`;

export class ValueEditor {
  readonly state = observableState({
    /** The open dialog. */
    dialog: undefined as Dialog | undefined,
    /** The warning in the dialog. It stays until the dialog closes. */
    jingGao: '',
  });
  /** The set point that the user is editing. */
  readonly pendingEdit: PendingEdit<SetPoint>;
  /** The user's changes in the open dialog. All other fields show the last reported value. */
  private readonly form = new Draft<Partial<Record<FieldKey, string>>>({});
  private readonly pendingQuery: PendingConfirmation;

  constructor(
    private readonly screen: Screen,
    private readonly link: ColdStoreLink,
  ) {
    this.pendingQuery = new PendingConfirmation(screen, () => this.retryQuery());
    this.pendingEdit = new PendingEdit(screen, {
      filter: (method, text) => this.filterSetPoint(setPoints[method], text),
      commit: (method, degrees) => link.paramSet(method, degrees),
    });
  }

  /**
   * Makes the link repeat the query of an open dialog after a reconnect, and when the device comes online. The reply
   * may have been lost before.
   */
  startListening(): void {
    this.link.broker.queryOnConnect(() => this.querySettings(), {
      needsData: () => this.state.dialog?.query !== undefined,
    });
  }

  /**
   * Rejects a set point outside its bounds. In the dialogs, the nearest bound replaces such a number. Here, that bound
   * would be sent without a confirmation by the user.
   */
  private filterSetPoint(setPoint: SettingField, input: string): string | RejectedText {
    const text = decimalTextFilter(input, { decimals: 1, negative: true });
    if (!text) {
      this.screen.toast(t('INDEXWENDU01不能为空'));
      return text;
    }
    const isInBounds = clampNumberText(text, ...setPoint.bounds) === text;
    if (isInBounds) return text;
    this.screen.toast(t('INDEXWENDU0140110之间'));
    return { restoredText: this.link.getReportedText(setPoint) ?? '' };
  }

  private filterInput({ bounds, warning }: SettingField, input: string): string {
    const filteredInput = decimalTextFilter(input, { decimals: 1, negative: true });
    const text = clampNumberText(filteredInput, ...bounds);
    const wasOutOfBounds = text !== filteredInput;
    if (warning && wasOutOfBounds) this.state.jingGao = warning;
    if (!text) this.screen.toast(t('INDEXWENDU01不能为空'));
    return text;
  }

  /** Queries the values of the open dialog, unless they are part of the status. */
  private querySettings() {
    const query = this.state.dialog?.query;
    if (query) this.link.paramSetWithoutEnable(query, 0);
  }

  private retryQuery(): void {
    const query = this.state.dialog?.query;
    if (!query || this.link.hasReported(query)) this.pendingQuery.markConfirmed();
    else this.querySettings();
  }

  openDialog(dialog: Dialog): void {
    const editedField = this.pendingEdit.state.dangQianBianJiXiang;
    if (dialog.endsPendingEdit && editedField) {
      this.pendingEdit.discard(editedField);
      keyboard.dismiss();
    }
    this.state.dialog = dialog;
    this.querySettings();
    this.pendingQuery.expectConfirmation();
  }

  closeDialog(): void {
    Object.assign(this.state, { dialog: undefined, jingGao: '' });
    this.form.clearChanges();
  }

  /** The text that a field shows. `undefined` if the value is unknown, and then the field is read-only. */
  getFieldText(field: ListPosition): string | undefined {
    return this.form.changes[toFieldKey(field)] ?? this.link.getReportedText(field);
  }

  changeField(field: SettingField, text: string): void {
    const isReadOnly = this.getFieldText(field) === undefined;
    if (!isReadOnly) this.form.changeSettings({ [toFieldKey(field)]: this.filterInput(field, text) });
  }

  /** Whether the switch next to a field is on. `undefined` if this is unknown, or the field has no switch. */
  isToggleOn({ toggle }: SettingField): boolean | undefined {
    const code = toggle && this.getFieldText(toggle);
    return code === undefined ? undefined : !equalsCode(code, 0);
  }

  /** Sends the new state at once, without waiting until the user confirms the dialog. */
  toggleSwitch(field: SettingField): void {
    const wasOn = this.isToggleOn(field);
    if (!field.toggle || wasOn === undefined) return;
    const { list, position, method } = field.toggle;
    const newValue = wasOn ? 0 : 1;
    setOptimistically(this.screen, this.link.reportedLists[list], position, newValue, () =>
      this.link.paramSetWithoutEnable(method, newValue),
    );
  }

  confirmDialog(): void {
    const { dialog } = this.state;
    if (!dialog) return;
    const { rows, extraValue, command } = dialog;
    const sentFields: readonly ListPosition[] = extraValue ? [...rows, extraValue] : rows;
    const texts = sentFields.map(field => this.getFieldText(field));
    // The command needs all values, but the device hasn't reported them yet.
    if (texts.includes(undefined)) return this.closeDialog();
    const numbers = texts.map(text => formatNumberForCommand(text ?? ''));
    const emptyRow = rows.find((_, index) => numbers[index] === undefined);
    if (emptyRow) {
      this.state.jingGao = emptyRow.emptyWarning ?? '';
      return;
    }
    this.closeDialog();
    const list = numbers.join(',');
    this.link.paramSet(command, numbers.length > 1 ? `[${list}]` : list);
  }
}
