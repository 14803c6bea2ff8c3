/** The dialog in which one number is typed, with a choice of units where the number has several. It checks nothing. */
import { type Screen, watched } from '../../../navigation/Screen';
import type { Choice } from '../../../widgets/entry/Segments';
import { decimalTextFilter, onWire } from './typed';

export interface ValueQuestion {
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
  readonly state = watched({ question: undefined as ValueQuestion | undefined, inputVal: '', sliderUnit: 0 });

  constructor(private readonly screen: Pick<Screen, 'later'>) {}

  init(question: ValueQuestion): void {
    Object.assign(this.state, { question, inputVal: question.value ?? '', sliderUnit: question.unitVal ?? 0 });
  }

  type(text: string): void {
    this.state.inputVal = typedNumber(text);
  }

  submit(): void {
    this.state.question?.onSubmit(onWire(this.state.inputVal), this.state.sliderUnit);
  }

  close(): void {
    this.state.question = undefined;
  }

  /** A question that has been opened meanwhile stays. */
  closeAfter(ms: number): void {
    const { question } = this.state;
    this.screen.later(ms, () => this.state.question === question && this.close());
  }
}

export const typedNumber = (text: string): string => decimalTextFilter(text, { negative: true });
