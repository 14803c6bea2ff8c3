/** A regulator's inching as its dialog edits it: the switch goes out at once, the keep time with Confirm. */
import { type Screen, watched } from '../../../navigation/Screen';
import { Draft } from '../../kit/entry/Draft';
import { decimalTextFilter } from '../../kit/entry/typed';
import { takeIn, turn } from '../../kit/line/turn';
import { cut, scaled, shifted } from '../../kit/readings/decimals';
import type { Param } from '../Commands';

export interface KeepTimePlan {
  tell(method: 'insh_sw' | 'insh_time', value: Param): void;
  /** Asks for both when the dialog opens, where no status has told them lately. */
  getJiDianQiZiSuo?: () => void;
}

export class KeepTime {
  readonly state = watched({
    isShowZiSuo: false,
    /** Nothing until the device has told. */
    isOn: undefined as boolean | undefined,
  });
  /** In seconds; nothing until the device has told. */
  readonly form = new Draft({ baoChiShiJian: undefined as string | undefined });

  constructor(
    private readonly screen: Screen,
    private readonly plan: KeepTimePlan,
  ) {}

  reported(mode: number, tenths: number): void {
    takeIn(this.state, { isOn: Number.isNaN(mode) ? undefined : mode !== 0 });
    this.form.reported({ baoChiShiJian: scaled(tenths, 1, 1) });
  }

  open(): void {
    this.form.drop();
    this.state.isShowZiSuo = true;
    this.plan.getJiDianQiZiSuo?.();
  }

  type(text: string): void {
    this.form.change({ baoChiShiJian: decimalTextFilter(text, { decimals: 1, negative: true }) });
  }

  jiDianQiZiSuoKaiGuan(on: boolean): void {
    turn(this.screen, this.state, 'isOn', on, () => this.plan.tell('insh_sw', on ? 1 : 0));
  }

  /** Writes the keep time in latching mode too, but none that nobody knows. */
  jiDianQiZiSuoUpdate(): void {
    const { baoChiShiJian } = this.form.shown;
    this.state.isShowZiSuo = false;
    if (this.state.isOn === undefined || baoChiShiJian === undefined) return;
    const tenths = cut(shifted(baoChiShiJian, -1), 0) ?? '0';
    this.plan.tell('insh_time', tenths.startsWith('-') ? 0 : tenths);
  }
}
