/** Waits for the first report of a device. If there is none in time, the screen closes and an alert is shown. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { t } from '../../../shell/i18n';

/** How long the first report may take, in ms. */
const loadingTimeout = 10_000;

export class Loading {
  readonly state = observableState({
    /** "Loading": `true` until the first report. */
    jiaZaiZhong: true,
  });

  constructor(private readonly screen: Screen) {}

  start(): void {
    this.screen.startTimeout(loadingTimeout, () => {
      if (!this.state.jiaZaiZhong) return;
      this.screen.navigation.close();
      alert('', t('SC1000168'));
    });
  }

  finish(): void {
    this.state.jiaZaiZhong = false;
  }
}
