/** The offset of a regulator's sensor, as its dialog edits it. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { Draft } from '../../kit/entry/Draft';
import { decimalTextFilter, toWireNumber } from '../../kit/entry/numberText';
import { shiftDecimalPoint } from '../../kit/readings/decimals';

export class Offset {
  readonly state = observableState({ isShowJiaoZheng: false });
  readonly form = new Draft({ jiaoZhengWenDu: '' });

  constructor(
    private readonly screen: Screen,
    private readonly send: (offset: string) => void,
  ) {}

  /**
   * Drops what was typed and not sent on an earlier visit, so the field starts from the last
   * reported offset.
   */
  open(): void {
    this.form.clearChanges();
    this.state.isShowJiaoZheng = true;
  }

  applyReport(offset: number): void {
    // A number that can't be written as text leaves the field empty.
    this.form.applyReport({ jiaoZhengWenDu: shiftDecimalPoint(offset, 0) ?? '' });
  }

  /**
   * Keeps a leading minus and one decimal: -1.25 becomes -1.2.
   */
  changeOffset(text: string): void {
    this.form.change({ jiaoZhengWenDu: decimalTextFilter(text, { decimals: 1, negative: true }) });
  }

  confirm(): void {
    // Empty text or a lone minus gives undefined. The dialog then stays open, and nothing is sent.
    const offset = toWireNumber(this.form.values.jiaoZhengWenDu);
    if (offset === undefined) return this.screen.toast(t('INDEXWENDU01不能为空'));
    this.send(offset);
    this.state.isShowJiaoZheng = false;
  }
}
