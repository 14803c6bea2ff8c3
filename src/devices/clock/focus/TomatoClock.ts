/** The running focus timer. The clock does the timing; between its reports the screen counts on. */
import { Screen, watched } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import { t, type TextKey } from '../../../shell/i18n';
import { ifLost } from '../../../shell/links/early';
import { sayIfLost } from '../../kit/line/sayIfLost';
import { ClockLine } from '../ClockLine';
import { faceAt, type Plans, plansOf, statusOf, type TomatoPlan, type TomatoStatus } from './plans';

/** Read once: the list below may hand over new ones while the face is open. */
export interface TomatoClockParams {
  macAddress: string;
  item: TomatoPlan | undefined;
  index: number;
  data: TomatoStatus;
  /** The list starts a plan anew before the clock has told it so. */
  gaveUp: () => void;
}

const controls = { pause: 0, start: 1, giveUp: 2, clear: 3 };
const ringStep = 50;

export class TomatoClock extends Screen<TomatoClockParams> {
  readonly state = watched({
    data: this.params.data!,
    item: this.params.item,
    pauseModalShow: false,
    ...faceAt(this.params.data!, Date.now()),
  });
  private list: Plans = [];
  private stopCounting?: () => void;

  /** Its cover is never drawn: only the time-out's toast is seen. */
  private readonly line: ClockLine = new ClockLine(this, this.params.macAddress!, {
    subscribes: { PROWT: 1 },
    asks: () => this.line.ask('tomatolist', 'tomato'),
    reports: {
      tomatolist: ({ param }) => (this.list = plansOf(param) ?? this.list),
      tomato: ({ param }) => this.take(statusOf(param)),
    },
  });

  protected override open() {
    // An order like any other: without a connection it waits for a moment, and not until the next morning.
    const [back, start] = [() => this.place.close(), () => this.control('start')];
    if (this.state.data.state !== 'running') sayIfLost(() => ifLost(back, start));
    this.line.open();
    this.checkStatus();
  }

  protected override close() {
    emit('getTomatoInfo');
  }

  private take(data: TomatoStatus | undefined) {
    if (!data) return;
    if (data.state === 'finished') this.toast(t('WEATHER番茄完成'));
    this.line.busy.answered();
    Object.assign(this.state, { data, item: this.list[data.plan] ?? this.state.item });
    this.checkStatus();
  }

  private checkStatus() {
    const { state } = this;
    const draw = () => Object.assign(state, faceAt(state.data, Date.now())).moving;
    state.pauseModalShow = state.data.state === 'paused';
    this.stopCounting?.();
    if (draw()) this.stopCounting = this.every(ringStep, () => draw() || this.stopCounting?.());
  }

  control(name: keyof typeof controls) {
    this.line.commonSingleMessage('tomatoctl', controls[name]);
  }

  playOrPause() {
    const { resting, state } = this.state.data;
    if (resting) this.toast(t('WEATHER休息不能暂停'));
    else this.control(state === 'running' ? 'pause' : 'start');
  }

  stop() {
    const giveUp = () => {
      this.line.link.command(() => this.line.set('tomatoctl', controls.giveUp));
      this.params.gaveUp?.();
      this.place.close();
    };
    if (this.state.data.resting) this.confirm('WEATHER确认跳过休息', 'WEATHER跳过休息', giveUp);
    else this.confirm('WEATHER放弃番茄', 'WEATHER确认放弃', giveUp);
  }

  clear() {
    this.confirm('WEATHER清空番茄', 'WEATHER确认清空', () => {
      this.stopCounting?.();
      this.control('clear');
      this.line.ask('tomatolist');
    });
  }

  private confirm(question: TextKey, yes: TextKey, onPress: () => void) {
    alert(t('DIANYUAN提示'), t(question), [{ text: t('SC10009') }, { text: t(yes), danger: true, onPress }]);
  }
}
