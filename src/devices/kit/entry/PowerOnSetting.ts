/**
 * The power-on state of a relay: what it does when power returns. The user has to confirm a change before it is sent.
 */
import { type Screen, observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import type { BusyOverlay } from '../link/BusyOverlay';
import { alertIfLost } from '../link/alertIfLost';

/** The choices in the order in which they are offered. The index is the code that devices use. */
export const powerOnOptions = ['SC100083', 'SC100082', 'SC1000163'] as const;

/** The value of `shangDianStatus` until the device reports its power-on state. */
export const unknownPowerOnState: number = 99;

export class PowerOnSetting {
  readonly state = observableState({
    /** The current state, an index in `powerOnOptions`, or `unknownPowerOnState`. */
    shangDianStatus: unknownPowerOnState,
    /** The state that the user has chosen and is asked to confirm. */
    shangDianUpdateStatus: unknownPowerOnState,
    /** Whether the dialog that asks for the confirmation is open. */
    xiuGaiShangDianVisable: false,
  });

  constructor(
    private readonly screen: Screen & { state: { zaiXian?: boolean }; busy: BusyOverlay },
    /**
     * Sends the confirmed state. It must use `status`, not `shangDianUpdateStatus`: the user may choose another state
     * while this command waits for the connection.
     */
    private readonly upShangDianStatus: (status: number) => void,
    /** Returns the reported state. Without this function, the screen must update `shangDianStatus` for each report. */
    private readonly getReportedStatus?: () => number,
  ) {}

  /** Asks the user to confirm a new power-on state. */
  choose(status: number): void {
    if (!this.screen.state.zaiXian) return this.screen.toast(t('SC1000169'));
    Object.assign(this.state, { shangDianUpdateStatus: status, xiuGaiShangDianVisable: true });
  }

  /** Closes the dialog, and sends the new state. */
  confirm(): void {
    const { shangDianUpdateStatus: newStatus } = this.state;
    this.state.xiuGaiShangDianVisable = false;
    this.screen.busy.caoZuoZhongEnable();
    const getStatus = this.getReportedStatus ?? (() => this.state.shangDianStatus);
    this.screen.busy.keepUntil(() => getStatus() === newStatus);
    this.screen.delayCommand(100, () => alertIfLost(() => this.upShangDianStatus(newStatus)));
  }
}
