/** A regulator's inching as its dialog edits it: the switch goes out at once, the keep time with Confirm. */
import { type Screen, watched } from '../../../navigation/Screen';
import { showEarly } from '../../../shell/links/early';
import { decimalTextFilter } from '../../kit/entry/typed';
import { Chosen } from '../../kit/line/Chosen';
import { cut, scaled, shifted } from '../../kit/readings/decimals';
import type { Param } from '../Commands';

export interface KeepTimePlan {
  tell(method: 'insh_sw' | 'insh_time', value: Param): void;
  /** Asks for the status, which tells the switch too. */
  find(): void;
  /**
   * Asks the device when the dialog opens. The field then follows the device until it is touched, and again after the
   * switch has moved. Without this the field opens with the last report and is the user's from then on.
   */
  getJiDianQiZiSuo?: () => void;
}

export class KeepTime {
  readonly state = watched({
    isShowZiSuo: false,
    /** Nothing until the device has told. */
    isOn: undefined as boolean | undefined,
    /** In tenths of a second, as reported. */
    baoChiShiJian: NaN,
    /** In seconds, while the field is the user's. */
    typed: undefined as string | undefined,
  });

  private readonly switched: Chosen<'isOn', boolean | undefined>;

  constructor(
    screen: Screen,
    private readonly plan: KeepTimePlan,
  ) {
    this.switched = new Chosen(screen, () => plan.find());
  }

  get text(): string {
    return this.state.typed ?? scaled(this.state.baoChiShiJian, 1, 1) ?? '';
  }

  reported(mode: number, tenths: number): void {
    const isOn = Number.isNaN(mode) ? undefined : mode !== 0;
    this.state.isOn = this.switched.after('isOn', isOn, this.state.isOn);
    this.state.baoChiShiJian = tenths;
  }

  open(): void {
    this.state.typed = undefined;
    this.state.isShowZiSuo = true;
    if (this.plan.getJiDianQiZiSuo) this.plan.getJiDianQiZiSuo();
    else this.focus();
  }

  focus(): void {
    this.state.typed ??= shifted(this.state.baoChiShiJian, 1);
  }

  type(text: string): void {
    this.state.typed = decimalTextFilter(text, { decimals: 1, negative: true });
  }

  jiDianQiZiSuoKaiGuan(on: boolean): void {
    if (this.plan.getJiDianQiZiSuo) this.state.typed = undefined;
    this.switched.made('isOn', on);
    showEarly(this.state, { isOn: on }, () => this.plan.tell('insh_sw', on ? 1 : 0));
  }

  /** Writes the keep time in latching mode too, but none that nobody knows. */
  jiDianQiZiSuoUpdate(): void {
    const { isOn, typed, baoChiShiJian } = this.state;
    this.state.isShowZiSuo = false;
    const tenths = typed === undefined ? cut(baoChiShiJian, 0) : (cut(shifted(typed, -1), 0) ?? '0');
    if (isOn !== undefined && tenths !== undefined) this.plan.tell('insh_time', tenths.startsWith('-') ? 0 : tenths);
  }
}
