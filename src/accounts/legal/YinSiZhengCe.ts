/** The state of a legal document's consent checkbox. */
import { Screen, observableState } from '../../navigation/Screen';
import { emit } from '../../shell/events';

/** The screen class of both legal documents. The name means "privacy policy". */
export class YinSiZhengCe extends Screen {
  readonly state = observableState({
    /** Whether the consent checkbox is selected. */
    isXuanZhong: false,
  });

  /** Sends the consent to the sign-in screen. */
  protected override onClose() {
    emit('tongYiYinSi', this.state.isXuanZhong);
  }
}
