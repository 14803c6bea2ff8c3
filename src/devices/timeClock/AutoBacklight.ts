/** The dialog of the backlight that changes by itself at two times of the day. */
import { watched } from '../../navigation/Screen';
import { ifLost } from '../../shell/links/early';

/** The places of hour, minute and level in the clock's record; the first place is its switch. */
export const backlightTimes = [
  { hour: 1, minute: 2, level: 3 },
  { hour: 4, minute: 5, level: 6 },
] as const;

export class AutoBacklight {
  readonly state = watched({
    beiguangModalShow: false,
    /** Empty until the clock has told. */
    ABL: [] as readonly number[],
    /** The field that is being edited. */
    typing: undefined as { place: number; text: string } | undefined,
  });
  /** As the dialog found it. */
  private tempABL: readonly number[] = [];

  constructor(private readonly send: (record: readonly number[]) => void) {}

  open(): void {
    if (!this.state.ABL.length) return;
    this.tempABL = this.state.ABL;
    this.state.beiguangModalShow = true;
  }

  set(place: number, value: number): void {
    this.state.ABL = this.state.ABL.map((old, at) => (at === place ? value : old));
  }

  shown(place: number): string {
    const { typing, ABL } = this.state;
    return typing?.place === place ? typing.text : String(ABL[place]);
  }

  type(place: number, text: string): void {
    if (this.state.typing?.place !== place) this.leaveField();
    this.state.typing = { place, text };
  }

  /** What is no hour or minute gives way to the value that the dialog found. */
  leaveField(): void {
    if (!this.state.typing) return;
    const { place, text } = this.state.typing;
    const most = backlightTimes.some(({ hour }) => hour === place) ? 23 : 59;
    const typed = parseFloat(text);
    this.set(place, typed >= 0 && typed <= most ? Math.trunc(typed) : this.tempABL[place]!);
    this.state.typing = undefined;
  }

  cancel(): void {
    Object.assign(this.state, { ABL: this.tempABL, typing: undefined, beiguangModalShow: false });
  }

  confirm(): void {
    this.leaveField();
    const { ABL } = this.state;
    ifLost(
      () => this.state.ABL === ABL && (this.state.ABL = this.tempABL),
      () => this.send(ABL),
    );
    this.state.beiguangModalShow = false;
  }
}
