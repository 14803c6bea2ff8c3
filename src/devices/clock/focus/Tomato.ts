/** The plans of the clock's focus timer: one is changed, or started. */
import { Screen, watched } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { joined, t } from '../../../shell/i18n';
import { showEntryEarly } from '../../../shell/links/early';
import { Unconfirmed } from '../../kit/line/Unconfirmed';
import { type BelowClock, ClockLine } from '../ClockLine';
import { type Plans, plansOf, recordOf, statusOf, type TomatoPlan, type TomatoStatus } from './plans';
import type { TomatoClockParams } from './TomatoClock';

export class Tomato extends Screen<BelowClock> {
  readonly state = watched({
    list: [] as Plans,
    /** The copy in the edit dialog, while that is open. */
    editItem: undefined as TomatoPlan | undefined,
  });
  private edited = { index: 0, changes: {} as Partial<TomatoPlan> };
  private data?: TomatoStatus;
  /** A running timer opens its face by itself, but only once. */
  private turn = false;
  private readonly newPlan = new Unconfirmed(this, () => {
    // What is not changed in the dialog goes out as the list has it, and must not turn into something else beneath it.
    if (!this.state.editItem) this.line.ask('tomatolist');
  });

  readonly line: ClockLine = new ClockLine(this, this.params.params!.shebeiValue.macAddress, {
    subscribes: { PROWT: 1 },
    asks: () => this.line.ask('tomatolist', 'tomato'),
    lacks: () => !this.state.list.length,
    anyReport: () => this.line.busy.answered(),
    reports: {
      tomatolist: ({ param }) => {
        this.state.list = plansOf(param) ?? this.state.list;
        this.newPlan.told();
      },
      tomato: ({ param }) => this.take(statusOf(param)),
    },
  });

  protected override open() {
    this.line.busy.caoZuoZhongEnable();
    this.line.open();
    this.listen('getTomatoInfo', () => this.line.ask('tomatolist', 'tomato'));
  }

  private take(status: TomatoStatus | undefined) {
    if (!status) return;
    this.data = status;
    if (this.turn || status.state !== 'running' || !this.state.list.length) return;
    this.turn = true;
    this.openFace(status);
  }

  private openFace(data: TomatoStatus) {
    const gaveUp = () => (this.data = { ...this.data!, state: 'idle' });
    const params = { macAddress: this.line.mac, item: this.state.list[data.plan], index: data.plan, data, gaveUp };
    this.place.navigate('SheBeiCaoZuoIndexWeatherTomatoClockScreen', params satisfies TomatoClockParams);
  }

  start(index: number) {
    const { data } = this;
    if (!data || !(data.plan in this.state.list)) return;
    if (data.plan === index) return this.openFace(data);
    const name = this.state.list[data.plan]?.name;
    const plan = name ? `"${name}"` : '';
    alert(joined(t('WEATHER当前已有一个番茄钟正在运行'), plan, t('WEATHER当前已有一个番茄钟正在运行2')), '', [
      { text: t('YINXIANGINDEX取消') },
      { text: t('SC1000269'), onPress: () => this.switchTo(index) },
    ]);
  }

  private switchTo(plan: number) {
    this.line.commonSingleMessage('tomatofocus', plan);
    this.data = { ...this.data!, plan };
    this.openFace(this.data);
  }

  edit(index: number) {
    this.edited = { index, changes: {} };
    this.state.editItem = this.state.list[index];
  }

  change(fields: Partial<TomatoPlan>) {
    Object.assign(this.edited.changes, fields);
    this.state.editItem &&= { ...this.state.editItem, ...fields };
  }

  save() {
    const { index, changes } = this.edited;
    const plan = { ...this.state.editItem!, ...this.state.list[index], ...changes };
    this.state.editItem = undefined;
    this.newPlan.changed();
    showEntryEarly(this.state, 'list', index, plan, () =>
      this.line.link.command(() => this.line.setEntry('tomatoset', recordOf(plan), index)),
    );
  }
}
