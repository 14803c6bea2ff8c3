/** Tells the sign-in screen whether the tick at the end of a legal document was set. */
import { Screen, watched } from '../../navigation/Screen';
import { emit } from '../../shell/events';

export class YinSiZhengCe extends Screen {
  readonly state = watched({ isXuanZhong: false });

  protected override close() {
    emit('tongYiYinSi', this.state.isXuanZhong);
  }
}
