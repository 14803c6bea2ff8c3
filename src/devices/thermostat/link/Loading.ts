/** The wait for a device's first word. A device that stays silent closes its screen. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { t } from '../../../shell/i18n';

const loadingTimeout = 10_000;

export class Loading {
  readonly state = observableState({ jiaZaiZhong: true });

  constructor(private readonly screen: Screen) {}

  start(): void {
    this.screen.timeout(loadingTimeout, () => {
      if (!this.state.jiaZaiZhong) return;
      this.screen.navigation.close();
      alert('', t('SC1000168'));
    });
  }

  finish(): void {
    this.state.jiaZaiZhong = false;
  }
}
