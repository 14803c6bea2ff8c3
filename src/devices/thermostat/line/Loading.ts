/** The wait for a device's first word. A device that stays silent closes its screen. */
import { type Screen, watched } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { t } from '../../../shell/i18n';

const patience = 10_000;

export class Loading {
  readonly state = watched({ jiaZaiZhong: true });

  constructor(private readonly screen: Screen) {}

  open(): void {
    this.screen.limit(patience, () => {
      if (!this.state.jiaZaiZhong) return;
      this.screen.place.close();
      alert('', t('SC1000168'));
    });
  }

  done(): void {
    this.state.jiaZaiZhong = false;
  }
}
