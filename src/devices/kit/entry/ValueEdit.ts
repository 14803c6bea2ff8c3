/** The dialog in which one number is typed, with a choice of units where the number has several. It checks nothing. */
import { type Screen, observableState } from '../../../navigation/Screen';
import type { Choice } from '../../../widgets/entry/SegmentedControl';
import { decimalTextFilter, toWireNumber } from './numberText';

export interface ValueEditRequest {
  /** "Edit" unless told otherwise; the name follows it. */
  title?: string;
  /** Stands before the field too. */
  name: string;
  value: string | undefined;
  inputMaxLength: number;
  /** The help line. */
  text?: string;
  options?: readonly Choice<number>[];
  unitVal?: number;
  /** Below the field, in whole steps. Whatever it is moved to stands in the field. */
  showSlider?: boolean;
  sliderLowerLimit?: number;
  sliderTopLimit?: number;
  /** The entry is a proper number with the decimals that were typed; nothing where it has no digit. */
  onSubmit(entry: string | undefined, unit: number): void;
}

export class ValueEdit {
  readonly state = observableState({ request: undefined as ValueEditRequest | undefined, inputVal: '', sliderUnit: 0 });

  constructor(private readonly screen: Pick<Screen, 'runAfter'>) {}

  init(request: ValueEditRequest): void {
    Object.assign(this.state, { request, inputVal: request.value ?? '', sliderUnit: request.unitVal ?? 0 });
  }

  type(text: string): void {
    this.state.inputVal = filterNumberText(text);
  }

  submit(): void {
    this.state.request?.onSubmit(toWireNumber(this.state.inputVal), this.state.sliderUnit);
  }

  close(): void {
    this.state.request = undefined;
  }

  /** A question that has been opened meanwhile stays. */
  closeAfter(ms: number): void {
    const { request } = this.state;
    this.screen.runAfter(ms, () => this.state.request === request && this.close());
  }
}

export const filterNumberText = (text: string): string => decimalTextFilter(text, { negative: true });
