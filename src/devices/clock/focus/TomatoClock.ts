/** The running focus timer. The timer runs on the clock, and this screen counts down between the clock's reports. */
import { Screen, observableState } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import { t, type TextKey } from '../../../shell/i18n';
import { rollBackIfLost } from '../../../shell/links/optimisticUpdates';
import { alertIfLost } from '../../kit/link/alertIfLost';
import { ClockLink } from '../ClockLink';
import {
  calculateTimerDisplay,
  type Plans,
  parsePlans,
  parseTomatoStatus,
  type TomatoPlan,
  type TomatoStatus,
} from './plans';

/**
 * The screen reads `item` and `data` only when it opens. The plan list may pass newer values later, but they come from
 * reports that this screen receives too.
 */
export interface TomatoClockParams {
  macAddress: string;
  /** The timer's plan. `undefined` if the clock hasn't reported this plan, or has reported it in an unknown form. */
  item: TomatoPlan | undefined;
  index: number;
  data: TomatoStatus;
  /**
   * Runs when the user gives up the plan. The plan list then treats the timer as idle, so that the user can start the
   * plan again before the clock reports the change.
   */
  onGiveUp: () => void;
}

const controlCodes = { pause: 0, start: 1, giveUp: 2, clear: 3 };
/** The time between two updates of the countdown, in ms. */
const redrawInterval = 50;

export class TomatoClock extends Screen<TomatoClockParams> {
  readonly state = observableState({
    data: this.params.data!,
    item: this.params.item,
    pauseModalShow: false,
    ...calculateTimerDisplay(this.params.data!, Date.now()),
  });
  private list: Plans = [];
  private stopRedrawing?: () => void;

  /** The view doesn't draw the busy overlay of this link. If the clock doesn't reply, the user only sees a toast. */
  readonly link: ClockLink = new ClockLink(this, this.params.macAddress!, {
    subscriptions: { PROWT: 1 },
    sendInitialQueries: () => this.link.sendQueries('tomatolist', 'tomato'),
    reportHandlers: {
      tomatolist: ({ param }) => (this.list = parsePlans(param) ?? this.list),
      tomato: ({ param }) => this.applyStatus(parseTomatoStatus(param)),
    },
  });

  protected override onOpen() {
    const isRunning = this.state.data.state === 'running';
    if (!isRunning) this.startTimer();
    this.link.open();
    this.checkStatus();
  }

  protected override onClose() {
    emit('getTomatoInfo');
  }

  /** Starts the timer on the clock. If the command is lost, shows an alert and closes the screen. */
  private startTimer() {
    const send = () => this.sendControlCommand('start');
    const closeScreen = () => this.navigation.close();
    alertIfLost(() => rollBackIfLost({ send, onLost: closeScreen }));
  }

  private applyStatus(data: TomatoStatus | undefined) {
    if (!data) return;
    if (data.state === 'finished') this.toast(t('WEATHER番茄完成'));
    this.link.busy.hide();
    Object.assign(this.state, { data, item: this.list[data.plan] ?? this.state.item });
    this.checkStatus();
  }

  /** Updates the display for the current status, and keeps updating it while the timer runs. */
  private checkStatus() {
    this.state.pauseModalShow = this.state.data.state === 'paused';
    this.stopRedrawing?.();
    this.updateDisplay();
    if (!this.state.isCountingDown) return;
    this.stopRedrawing = this.runEvery(redrawInterval, () => {
      this.updateDisplay();
      if (!this.state.isCountingDown) this.stopRedrawing?.();
    });
  }

  /** Calculates the remaining time and the progress for the present moment. */
  private updateDisplay() {
    Object.assign(this.state, calculateTimerDisplay(this.state.data, Date.now()));
  }

  sendControlCommand(name: keyof typeof controlCodes) {
    this.link.commonSingleMessage('tomatoctl', controlCodes[name]);
  }

  togglePause() {
    const { isResting, state } = this.state.data;
    if (isResting) this.toast(t('WEATHER休息不能暂停'));
    else this.sendControlCommand(state === 'running' ? 'pause' : 'start');
  }

  /** Asks the user, then gives up the focus period or skips the rest period. */
  confirmStop() {
    const giveUp = () => {
      this.link.broker.sendWhenConnected(() => this.link.publishValue('tomatoctl', controlCodes.giveUp));
      this.params.onGiveUp?.();
      this.navigation.close();
    };
    if (this.state.data.isResting) this.showConfirmation('WEATHER确认跳过休息', 'WEATHER跳过休息', giveUp);
    else this.showConfirmation('WEATHER放弃番茄', 'WEATHER确认放弃', giveUp);
  }

  /** Asks the user, then resets the plan's count of completed focus periods. */
  confirmClear() {
    this.showConfirmation('WEATHER清空番茄', 'WEATHER确认清空', () => {
      this.stopRedrawing?.();
      this.sendControlCommand('clear');
      this.link.sendQueries('tomatolist');
    });
  }

  private showConfirmation(question: TextKey, confirmText: TextKey, onPress: () => void) {
    alert(t('DIANYUAN提示'), t(question), [{ text: t('SC10009') }, { text: t(confirmText), danger: true, onPress }]);
  }
}
