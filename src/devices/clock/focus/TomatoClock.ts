/** The running focus timer. The clock does the timing; between its reports the screen counts on. */
import { Screen, observableState } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import { t, type TextKey } from '../../../shell/i18n';
import { rollBackIfLost } from '../../../shell/links/optimistic';
import { alertIfLost } from '../../kit/link/alertIfLost';
import { ClockLink } from '../ClockLink';
import { calculateFace, type Plans, parsePlans, parseTomatoStatus, type TomatoPlan, type TomatoStatus } from './plans';

/** Read once: the list below may hand over new ones while the face is open. */
export interface TomatoClockParams {
  macAddress: string;
  item: TomatoPlan | undefined;
  index: number;
  data: TomatoStatus;
  /** The list starts a plan anew before the clock has told it so. */
  onGiveUp: () => void;
}

const controlCodes = { pause: 0, start: 1, giveUp: 2, clear: 3 };
const redrawInterval = 50;

export class TomatoClock extends Screen<TomatoClockParams> {
  readonly state = observableState({
    data: this.params.data!,
    item: this.params.item,
    pauseModalShow: false,
    ...calculateFace(this.params.data!, Date.now()),
  });
  private list: Plans = [];
  private stopRedrawing?: () => void;

  /** Its cover is never drawn: only the time-out's toast is seen. */
  private readonly link: ClockLink = new ClockLink(this, this.params.macAddress!, {
    subscriptions: { PROWT: 1 },
    sendQueries: () => this.link.query('tomatolist', 'tomato'),
    reportHandlers: {
      tomatolist: ({ param }) => (this.list = parsePlans(param) ?? this.list),
      tomato: ({ param }) => this.applyStatus(parseTomatoStatus(param)),
    },
  });

  protected override onOpen() {
    // An order like any other: without a connection it waits for a moment, and not until the next morning.
    const [back, start] = [() => this.navigation.close(), () => this.sendControl('start')];
    if (this.state.data.state !== 'running') alertIfLost(() => rollBackIfLost(back, start));
    this.link.open();
    this.checkStatus();
  }

  protected override onClose() {
    emit('getTomatoInfo');
  }

  private applyStatus(data: TomatoStatus | undefined) {
    if (!data) return;
    if (data.state === 'finished') this.toast(t('WEATHER番茄完成'));
    this.link.busy.hide();
    Object.assign(this.state, { data, item: this.list[data.plan] ?? this.state.item });
    this.checkStatus();
  }

  private checkStatus() {
    const { state } = this;
    const updateFace = () => Object.assign(state, calculateFace(state.data, Date.now())).isMoving;
    state.pauseModalShow = state.data.state === 'paused';
    this.stopRedrawing?.();
    if (updateFace()) this.stopRedrawing = this.runEvery(redrawInterval, () => updateFace() || this.stopRedrawing?.());
  }

  sendControl(name: keyof typeof controlCodes) {
    this.link.commonSingleMessage('tomatoctl', controlCodes[name]);
  }

  togglePause() {
    const { isResting, state } = this.state.data;
    if (isResting) this.toast(t('WEATHER休息不能暂停'));
    else this.sendControl(state === 'running' ? 'pause' : 'start');
  }

  stop() {
    const giveUp = () => {
      this.link.deviceLink.command(() => this.link.publishValue('tomatoctl', controlCodes.giveUp));
      this.params.onGiveUp?.();
      this.navigation.close();
    };
    if (this.state.data.isResting) this.confirm('WEATHER确认跳过休息', 'WEATHER跳过休息', giveUp);
    else this.confirm('WEATHER放弃番茄', 'WEATHER确认放弃', giveUp);
  }

  clear() {
    this.confirm('WEATHER清空番茄', 'WEATHER确认清空', () => {
      this.stopRedrawing?.();
      this.sendControl('clear');
      this.link.query('tomatolist');
    });
  }

  private confirm(question: TextKey, confirmText: TextKey, onPress: () => void) {
    alert(t('DIANYUAN提示'), t(question), [{ text: t('SC10009') }, { text: t(confirmText), danger: true, onPress }]);
  }
}
