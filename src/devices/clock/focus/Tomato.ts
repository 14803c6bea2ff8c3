/** The plans of the clock's focus timer: one is changed, or started. */
import { Screen, observableState } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { joinTexts, t } from '../../../shell/i18n';
import { showEntryOptimistically } from '../../../shell/links/optimistic';
import { PendingConfirmation } from '../../kit/link/PendingConfirmation';
import { type ClockSubpageParams, ClockLink } from '../ClockLink';
import { type Plans, parsePlans, toPlanRecord, parseTomatoStatus, type TomatoPlan, type TomatoStatus } from './plans';
import type { TomatoClockParams } from './TomatoClock';

export class Tomato extends Screen<ClockSubpageParams> {
  readonly state = observableState({
    list: [] as Plans,
    /** The copy in the edit dialog, while that is open. */
    editItem: undefined as TomatoPlan | undefined,
  });
  private editedPlan = { index: 0, changes: {} as Partial<TomatoPlan> };
  private data?: TomatoStatus;
  /** A running timer opens its face by itself, but only once. */
  private turn = false;
  private readonly pendingPlan = new PendingConfirmation(this, () => {
    // What is not changed in the dialog goes out as the list has it, and must not turn into something else beneath it.
    if (!this.state.editItem) this.link.query('tomatolist');
  });

  readonly link: ClockLink = new ClockLink(this, this.params.params!.shebeiValue.macAddress, {
    subscriptions: { PROWT: 1 },
    sendQueries: () => this.link.query('tomatolist', 'tomato'),
    needsData: () => !this.state.list.length,
    onAnyReport: () => this.link.busy.hide(),
    reportHandlers: {
      tomatolist: ({ param }) => {
        this.state.list = parsePlans(param) ?? this.state.list;
        this.pendingPlan.markConfirmed();
      },
      tomato: ({ param }) => this.applyStatus(parseTomatoStatus(param)),
    },
  });

  protected override onOpen() {
    this.link.busy.caoZuoZhongEnable();
    this.link.open();
    this.listen('getTomatoInfo', () => this.link.query('tomatolist', 'tomato'));
  }

  private applyStatus(status: TomatoStatus | undefined) {
    if (!status) return;
    this.data = status;
    if (this.turn || status.state !== 'running' || !this.state.list.length) return;
    this.turn = true;
    this.openTimer(status);
  }

  private openTimer(data: TomatoStatus) {
    const onGiveUp = () => (this.data = { ...this.data!, state: 'idle' });
    const params = { macAddress: this.link.mac, item: this.state.list[data.plan], index: data.plan, data, onGiveUp };
    this.navigation.navigate('SheBeiCaoZuoIndexWeatherTomatoClockScreen', params satisfies TomatoClockParams);
  }

  start(index: number) {
    const { data } = this;
    if (!data || !(data.plan in this.state.list)) return;
    if (data.plan === index) return this.openTimer(data);
    const name = this.state.list[data.plan]?.name;
    const quotedName = name ? `"${name}"` : '';
    alert(joinTexts(t('WEATHER当前已有一个番茄钟正在运行'), quotedName, t('WEATHER当前已有一个番茄钟正在运行2')), '', [
      { text: t('YINXIANGINDEX取消') },
      { text: t('SC1000269'), onPress: () => this.switchTo(index) },
    ]);
  }

  private switchTo(plan: number) {
    this.link.commonSingleMessage('tomatofocus', plan);
    this.data = { ...this.data!, plan };
    this.openTimer(this.data);
  }

  openEditDialog(index: number) {
    this.editedPlan = { index, changes: {} };
    this.state.editItem = this.state.list[index];
  }

  changePlan(fields: Partial<TomatoPlan>) {
    Object.assign(this.editedPlan.changes, fields);
    this.state.editItem &&= { ...this.state.editItem, ...fields };
  }

  save() {
    const { index, changes } = this.editedPlan;
    const plan = { ...this.state.editItem!, ...this.state.list[index], ...changes };
    this.state.editItem = undefined;
    this.pendingPlan.markSent();
    showEntryOptimistically(this.state, 'list', index, plan, () =>
      this.link.deviceLink.command(() => this.link.publishEntry('tomatoset', toPlanRecord(plan), index)),
    );
  }
}
