/** The inching dialog of a regulator. The switch is sent at once, the hold time when the user confirms the dialog. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { Draft } from '../../kit/entry/Draft';
import { decimalTextFilter } from '../../kit/entry/numberText';
import { applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { parseNumber } from '../../kit/readings/parseNumber';
import { formatRawNumber, shiftDecimalPoint } from '../../kit/readings/decimals';
import type { CommandParam } from '../RegulatorCommands';

export interface InchingOptions {
  sendInchingCommand(method: 'insh_sw' | 'insh_time', value: CommandParam): void;
  /** Queries the inching settings when the dialog opens. Without this function, the dialog shows the last report. */
  getJiDianQiZiSuo?: () => void;
}

export class InchingSettings {
  readonly state = observableState({
    /** Whether the inching dialog is open. */
    isShowZiSuo: false,
    /** Whether inching is on. `undefined` until the device reports it. */
    isOn: undefined as boolean | undefined,
    /** The hold time in tenths of a second. */
    holdTime: NaN,
  });
  readonly form = new Draft({
    /** The hold time in seconds. `undefined` until the device reports it. */
    baoChiShiJian: undefined as string | undefined,
  });

  constructor(
    private readonly screen: Screen,
    private readonly options: InchingOptions,
  ) {}

  /** `tenths` is the hold time in tenths of a second. */
  applyReport(inchingMode: number, tenths: number): void {
    applyReport(this.state, { isOn: Number.isNaN(inchingMode) ? undefined : inchingMode !== 0, holdTime: tenths });
    this.form.applyReport({ baoChiShiJian: formatRawNumber(tenths, 1) });
  }

  open(): void {
    this.form.clearChanges();
    this.state.isShowZiSuo = true;
    this.options.getJiDianQiZiSuo?.();
  }

  changeHoldTime(text: string): void {
    this.form.changeSettings({ baoChiShiJian: decimalTextFilter(text, { decimals: 1, negative: true }) });
  }

  /** Switches between inching and latching. */
  jiDianQiZiSuoKaiGuan(isOn: boolean): void {
    setOptimistically(this.screen, this.state, 'isOn', isOn, () =>
      this.options.sendInchingCommand('insh_sw', isOn ? 1 : 0),
    );
  }

  /** Sends the hold time and closes the dialog. If the hold time is invalid, the dialog stays open. */
  jiDianQiZiSuoUpdate(): void {
    const { baoChiShiJian } = this.form.values;
    const { isOn } = this.state;
    const holdTime = parseNumber(shiftDecimalPoint(baoChiShiJian, -1));
    const isMissing = Number.isNaN(holdTime);
    // The regulator only stores whole tenths of a second.
    const isInvalid = !isMissing && (!Number.isInteger(holdTime) || holdTime < 0);
    if (isOn && isInvalid) return this.screen.toast(t('DIANJI输入数值错误'));
    this.state.isShowZiSuo = false;
    const hasReported = isOn !== undefined && baoChiShiJian !== undefined;
    if (!hasReported) return;
    // While inching is off, the dialog hides the field, so the user can't correct the hold time.
    if (!isOn && (isMissing || isInvalid || holdTime === 0)) return;
    if (isMissing) return this.screen.toast(t('INDEXWENDU01不能为空'));
    setOptimistically(this.screen, this.state, 'holdTime', holdTime, () =>
      this.options.sendInchingCommand('insh_time', holdTime),
    );
  }
}
