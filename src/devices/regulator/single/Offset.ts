/** The offset of a regulator's sensor, as its dialog edits it. */
import { type Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { decimalTextFilter, onWire } from '../../kit/entry/typed';
import { shifted } from '../../kit/readings/decimals';

export class Offset {
  readonly state = watched({ isShowJiaoZheng: false, jiaoZhengWenDu: '' });
  /** What was typed hides the device's own until it is confirmed, also while the dialog is closed. */
  private jiaoZhengWenDuValueBianGengZhong = false;

  constructor(
    private readonly screen: Screen,
    private readonly send: (offset: string) => void,
  ) {}

  reported(offset: number): void {
    if (!this.jiaoZhengWenDuValueBianGengZhong) this.state.jiaoZhengWenDu = shifted(offset, 0) ?? '';
  }

  type(text: string): void {
    this.jiaoZhengWenDuValueBianGengZhong = true;
    this.state.jiaoZhengWenDu = decimalTextFilter(text, { decimals: 1, negative: true });
  }

  confirm(): void {
    const offset = onWire(this.state.jiaoZhengWenDu);
    if (offset === undefined) return this.screen.toast(t('INDEXWENDU01不能为空'));
    this.send(offset);
    this.jiaoZhengWenDuValueBianGengZhong = false;
    this.state.isShowJiaoZheng = false;
  }
}
