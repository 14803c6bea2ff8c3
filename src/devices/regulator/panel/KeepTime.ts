/** A regulator's inching as its dialog edits it: the switch goes out at once, the keep time with Confirm. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { Draft } from '../../kit/entry/Draft';
import { decimalTextFilter } from '../../kit/entry/numberText';
import { applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { truncateDecimal, shiftAndRound, shiftDecimalPoint } from '../../kit/readings/decimals';
import type { Param } from '../Commands';

export interface InchingOptions {
  sendInchingCommand(method: 'insh_sw' | 'insh_time', value: Param): void;
  /** Asks for both when the dialog opens, where no status has told them lately. */
  getJiDianQiZiSuo?: () => void;
}

export class KeepTime {
  readonly state = observableState({
    isShowZiSuo: false,
    /** Nothing until the device has told. */
    isOn: undefined as boolean | undefined,
  });
  /** In seconds; nothing until the device has told. */
  readonly form = new Draft({ baoChiShiJian: undefined as string | undefined });

  constructor(
    private readonly screen: Screen,
    private readonly options: InchingOptions,
  ) {}

  applyReport(inchingMode: number, tenths: number): void {
    applyReport(this.state, { isOn: Number.isNaN(inchingMode) ? undefined : inchingMode !== 0 });
    this.form.applyReport({ baoChiShiJian: shiftAndRound(tenths, 1, 1) });
  }

  open(): void {
    this.form.clearChanges();
    this.state.isShowZiSuo = true;
    this.options.getJiDianQiZiSuo?.();
  }

  changeKeepTime(text: string): void {
    this.form.change({ baoChiShiJian: decimalTextFilter(text, { decimals: 1, negative: true }) });
  }

  jiDianQiZiSuoKaiGuan(isOn: boolean): void {
    setOptimistically(this.screen, this.state, 'isOn', isOn, () =>
      this.options.sendInchingCommand('insh_sw', isOn ? 1 : 0),
    );
  }

  /** Writes the keep time in latching mode too, but none that nobody knows. */
  jiDianQiZiSuoUpdate(): void {
    const { baoChiShiJian } = this.form.values;
    this.state.isShowZiSuo = false;
    if (this.state.isOn === undefined || baoChiShiJian === undefined) return;
    const tenths = truncateDecimal(shiftDecimalPoint(baoChiShiJian, -1), 0) ?? '0';
    this.options.sendInchingCommand('insh_time', tenths.startsWith('-') ? 0 : tenths);
  }
}
