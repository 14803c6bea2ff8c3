/** Tells the sign-in screen whether the tick at the end of a legal document was set. */
import { Screen, observableState } from '../../navigation/Screen';
import { emit } from '../../shell/events';

export class YinSiZhengCe extends Screen {
  readonly state = observableState({ isXuanZhong: false });

  protected override onClose() {
    emit('tongYiYinSi', this.state.isXuanZhong);
  }
}
