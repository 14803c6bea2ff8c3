/** What a relay does when power comes back. The choice is confirmed before it is sent. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import type { BusyOverlay } from '../link/BusyOverlay';
import { alertIfLost } from '../link/alertIfLost';

/** In the order in which they are offered; the place is the value. */
export const powerOnStates = ['SC100083', 'SC100082', 'SC1000163'] as const;

export class PowerOnSetting {
  readonly state = observableState({
    /** Place in the list; 99 until the device has told. */
    shangDianStatus: 99,
    shangDianUpdateStatus: 99,
    xiuGaiShangDianVisable: false,
  });

  constructor(
    private readonly screen: Screen & { state: { zaiXian?: boolean }; busy: BusyOverlay },
    /** Gets the state as it was confirmed: the next one may be asked about while this waits for the line. */
    private readonly upShangDianStatus: (status: number) => void,
  ) {}

  choose(status: number): void {
    if (!this.screen.state.zaiXian) return this.screen.toast(t('SC1000169'));
    Object.assign(this.state, { shangDianUpdateStatus: status, xiuGaiShangDianVisable: true });
  }

  confirm(): void {
    const { shangDianUpdateStatus } = this.state;
    this.state.xiuGaiShangDianVisable = false;
    this.screen.busy.caoZuoZhongEnable();
    this.screen.delayCommand(100, () => alertIfLost(() => this.upShangDianStatus(shangDianUpdateStatus)));
  }
}
