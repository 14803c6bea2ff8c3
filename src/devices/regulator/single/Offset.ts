/** The offset of a regulator's sensor, as its dialog edits it. */
import { type Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { Draft } from '../../kit/entry/Draft';
import { decimalTextFilter, onWire } from '../../kit/entry/typed';
import { shifted } from '../../kit/readings/decimals';

export class Offset {
  readonly state = watched({ isShowJiaoZheng: false });
  readonly form = new Draft({ jiaoZhengWenDu: '' });

  constructor(
    private readonly screen: Screen,
    private readonly send: (offset: string) => void,
  ) {}

  open(): void {
    this.form.drop();
    this.state.isShowJiaoZheng = true;
  }

  reported(offset: number): void {
    this.form.reported({ jiaoZhengWenDu: shifted(offset, 0) ?? '' });
  }

  type(text: string): void {
    this.form.change({ jiaoZhengWenDu: decimalTextFilter(text, { decimals: 1, negative: true }) });
  }

  confirm(): void {
    const offset = onWire(this.form.shown.jiaoZhengWenDu);
    if (offset === undefined) return this.screen.toast(t('INDEXWENDU01不能为空'));
    this.send(offset);
    this.state.isShowJiaoZheng = false;
  }
}
