/** The dialog for the automatic backlight, which changes its level at two times of the day. */
import { observableState } from '../../navigation/Screen';
import { Draft } from '../kit/entry/Draft';

/**
 * For both times of the day, the positions of hour, minute and level in the list of numbers that the clock uses. At
 * position 0, this list has 1 if the automatic backlight is on, else 0.
 */
export const backlightTimePositions = [
  { hour: 1, minute: 2, level: 3 },
  { hour: 4, minute: 5, level: 6 },
] as const;

export class AutoBacklight {
  readonly state = observableState({
    /** Whether the dialog is visible. */
    beiguangModalShow: false,
    /** The input that the user is editing. */
    editedField: undefined as { position: number; text: string } | undefined,
  });
  /** The settings of the automatic backlight, by position. Empty until the clock reports them. */
  readonly ABL = new Draft<Record<number, number>>({});

  constructor(private readonly send: (record: readonly number[]) => void) {}

  /** Does nothing until the clock has reported its settings. */
  open(): void {
    this.state.beiguangModalShow = Object.keys(this.ABL.reported).length > 0;
  }

  setValue(position: number, value: number): void {
    this.ABL.changeSettings({ [position]: value });
  }

  getFieldText(position: number): string {
    const { editedField } = this.state;
    return editedField?.position === position ? editedField.text : String(this.ABL.values[position]);
  }

  editField(position: number, text: string): void {
    if (this.state.editedField?.position !== position) this.finishEditing();
    this.state.editedField = { position, text };
  }

  /** Applies the typed number. If it is not a valid hour or minute, the old value returns. */
  finishEditing(): void {
    if (!this.state.editedField) return;
    const { position, text } = this.state.editedField;
    const max = backlightTimePositions.some(({ hour }) => hour === position) ? 23 : 59;
    const number = parseFloat(text);
    if (number >= 0 && number <= max) this.setValue(position, Math.trunc(number));
    this.state.editedField = undefined;
  }

  close(): void {
    Object.assign(this.state, { editedField: undefined, beiguangModalShow: false });
    this.ABL.clearChanges();
  }

  confirm(): void {
    this.finishEditing();
    this.send(Object.values(this.ABL.values));
    this.close();
  }
}
