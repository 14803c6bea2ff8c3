/** What a relay does when power comes back. The choice is confirmed before it is sent. */
import { type Screen, watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import type { Busy } from '../line/Busy';
import { sayIfLost } from '../line/sayIfLost';

/** In the order in which they are offered; the place is the value. */
export const powerOnStates = ['SC100083', 'SC100082', 'SC1000163'] as const;

export class PowerOn {
  readonly state = watched({
    /** Place in the list; 99 until the device has told. */
    shangDianStatus: 99,
    shangDianUpdateStatus: 99,
    xiuGaiShangDianVisable: false,
  });

  constructor(
    private readonly screen: Screen & { state: { zaiXian?: boolean }; busy: Busy },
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
    this.screen.orderPause(100, () => sayIfLost(() => this.upShangDianStatus(shangDianUpdateStatus)));
  }
}
