/** The dialog of the backlight that changes by itself at two times of the day. */
import { watched } from '../../navigation/Screen';
import { Draft } from '../kit/entry/Draft';

/** The places of hour, minute and level in the clock's record; the first place is its switch. */
export const backlightTimes = [
  { hour: 1, minute: 2, level: 3 },
  { hour: 4, minute: 5, level: 6 },
] as const;

export class AutoBacklight {
  readonly state = watched({
    beiguangModalShow: false,
    /** The field that is being edited. */
    typing: undefined as { place: number; text: string } | undefined,
  });
  /** By their place in the clock's record; none until the clock has told. */
  readonly ABL = new Draft<Record<number, number>>({});

  constructor(private readonly send: (record: readonly number[]) => void) {}

  open(): void {
    this.state.beiguangModalShow = Object.keys(this.ABL.told).length > 0;
  }

  set(place: number, value: number): void {
    this.ABL.change({ [place]: value });
  }

  shown(place: number): string {
    const { typing } = this.state;
    return typing?.place === place ? typing.text : String(this.ABL.shown[place]);
  }

  type(place: number, text: string): void {
    if (this.state.typing?.place !== place) this.leaveField();
    this.state.typing = { place, text };
  }

  /** What is no hour or minute gives way to what stood there before. */
  leaveField(): void {
    if (!this.state.typing) return;
    const { place, text } = this.state.typing;
    const most = backlightTimes.some(({ hour }) => hour === place) ? 23 : 59;
    const typed = parseFloat(text);
    if (typed >= 0 && typed <= most) this.set(place, Math.trunc(typed));
    this.state.typing = undefined;
  }

  close(): void {
    Object.assign(this.state, { typing: undefined, beiguangModalShow: false });
    this.ABL.drop();
  }

  confirm(): void {
    this.leaveField();
    this.send(Object.values(this.ABL.shown));
    this.close();
  }
}
