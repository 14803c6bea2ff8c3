/** The dialog of the backlight that changes by itself at two times of the day. */
import { observableState } from '../../navigation/Screen';
import { Draft } from '../kit/entry/Draft';

/** The places of hour, minute and level in the clock's record; the first place is its switch. */
export const backlightTimePositions = [
  { hour: 1, minute: 2, level: 3 },
  { hour: 4, minute: 5, level: 6 },
] as const;

export class AutoBacklight {
  readonly state = observableState({
    beiguangModalShow: false,
    /** The field that is being edited. */
    editedField: undefined as { position: number; text: string } | undefined,
  });
  /** By their place in the clock's record; none until the clock has told. */
  readonly ABL = new Draft<Record<number, number>>({});

  constructor(private readonly send: (record: readonly number[]) => void) {}

  open(): void {
    this.state.beiguangModalShow = Object.keys(this.ABL.reported).length > 0;
  }

  setValue(position: number, value: number): void {
    this.ABL.change({ [position]: value });
  }

  fieldText(position: number): string {
    const { editedField } = this.state;
    return editedField?.position === position ? editedField.text : String(this.ABL.values[position]);
  }

  changeField(position: number, text: string): void {
    if (this.state.editedField?.position !== position) this.leaveField();
    this.state.editedField = { position, text };
  }

  /** What is no hour or minute gives way to what stood there before. */
  leaveField(): void {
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
    this.leaveField();
    this.send(Object.values(this.ABL.values));
    this.close();
  }
}
