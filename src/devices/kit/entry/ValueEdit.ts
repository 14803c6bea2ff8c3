/** A dialog with one number and, if needed, a choice of units. It doesn't check the range of the number. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import type { Choice } from '../../../widgets/entry/SegmentedControl';
import { decimalTextFilter, formatNumberForCommand } from './numberText';

export interface ValueEditRequest {
  /** The first part of the title, before `name`. "Edit" by default. */
  title?: string;
  /** The name of the value. It is in the title and above the field. */
  name: string;
  value: string | undefined;
  inputMaxLength: number;
  /** A help text below the field. */
  text?: string;
  /** The units to choose from. */
  options?: readonly Choice<number>[];
  /** The value of the unit that is selected first. 0 by default. */
  unitVal?: number;
  /** Shows a slider with whole steps below the field. Moving the slider changes the text. */
  showSlider?: boolean;
  sliderLowerLimit?: number;
  sliderTopLimit?: number;
  /** Runs only if the text contains a number. `entry` is this number, with the decimals that were typed. */
  onSubmit(entry: string, unit: number): void;
}

export class ValueEdit {
  readonly state = observableState({ request: undefined as ValueEditRequest | undefined, inputVal: '', sliderUnit: 0 });

  constructor(private readonly screen: Pick<Screen, 'runAfter' | 'toast'>) {}

  /** Opens the dialog. */
  init(request: ValueEditRequest): void {
    Object.assign(this.state, { request, inputVal: request.value ?? '', sliderUnit: request.unitVal ?? 0 });
  }

  changeText(text: string): void {
    this.state.inputVal = filterSignedNumber(text);
  }

  /** Passes the number to `onSubmit`, which must also close the dialog. */
  submit(): void {
    const { request, inputVal, sliderUnit } = this.state;
    const entry = formatNumberForCommand(inputVal);
    if (entry === undefined) return this.screen.toast(t('INDEXWENDU01不能为空'));
    request?.onSubmit(entry, sliderUnit);
  }

  close(): void {
    this.state.request = undefined;
  }

  /** Closes the dialog after a delay, unless it was opened for another value meanwhile. */
  closeAfter(ms: number): void {
    const { request } = this.state;
    this.screen.runAfter(ms, () => {
      if (this.state.request === request) this.close();
    });
  }
}

export const filterSignedNumber = (text: string): string => decimalTextFilter(text, { negative: true });
