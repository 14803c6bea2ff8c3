/** The dialog for the automatic backlight, which changes its level at two times of the day. */
import { type Screen, observableState } from '../../navigation/Screen';
import { t } from '../../shell/i18n';
import { Draft } from '../kit/entry/Draft';

/**
 * The clock uses a list of seven numbers for these settings. At this position, 1 means that the automatic backlight is
 * on, and 0 that it is off.
 */
export const backlightSwitchPosition = 0;
/** For both times of the day, the positions of the hour, the minute and the backlight level in the same list. */
export const backlightTimePositions = [
  { hour: 1, minute: 2, level: 3 },
  { hour: 4, minute: 5, level: 6 },
] as const;

export class AutoBacklight {
  readonly state = observableState({
    /** Whether the dialog is visible. */
    beiguangModalShow: false,
    /** The texts that the user has typed, by their position in the list of settings. */
    typedTexts: {} as Record<number, string>,
  });
  /** The settings of the automatic backlight, by position. Empty until the clock reports them. */
  readonly ABL = new Draft<Record<number, number>>({});

  constructor(
    private readonly screen: Screen,
    private readonly send: (record: readonly number[]) => void,
  ) {}

  /** Opens the dialog, unless the clock hasn't reported its settings yet. */
  open(): void {
    this.state.beiguangModalShow = Object.keys(this.ABL.reported).length > 0;
  }

  setValue(position: number, value: number): void {
    this.ABL.changeSettings({ [position]: value });
  }

  getFieldText(position: number): string {
    return this.state.typedTexts[position] ?? String(this.ABL.values[position]);
  }

  editField(position: number, text: string): void {
    this.state.typedTexts = { ...this.state.typedTexts, [position]: text };
  }

  close(): void {
    Object.assign(this.state, { typedTexts: {}, beiguangModalShow: false });
    this.ABL.clearChanges();
  }

  /** Sends the settings and closes the dialog. If a text isn't a valid hour or minute, only shows an error. */
  confirm(): void {
    const typedNumbers = Object.entries(this.state.typedTexts).map(([position, text]) => ({
      position: Number(position),
      number: parseFloat(text),
    }));
    const isValid = ({ position, number }: (typeof typedNumbers)[number]) => {
      const isHour = backlightTimePositions.some(({ hour }) => hour === position);
      const max = isHour ? 23 : 59;
      return Number.isInteger(number) && number >= 0 && number <= max;
    };
    if (!typedNumbers.every(isValid)) return this.screen.toast(t('SC1000254'));
    for (const { position, number } of typedNumbers) this.setValue(position, number);
    // `values` has the positions as its keys, so `Object.values` returns the numbers in the right order.
    this.send(Object.values(this.ABL.values));
    this.close();
  }
}
