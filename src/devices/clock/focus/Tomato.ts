/**
 * The list of the focus timer's plans. The user can edit and start them. "Tomato" is the clock's word for the Pomodoro
 * technique: periods of work with a rest after each of them.
 */
import { Screen, observableState } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { joinTexts, t } from '../../../shell/i18n';
import { showEntryOptimistically } from '../../../shell/links/optimisticUpdates';
import { PendingConfirmation } from '../../kit/link/PendingConfirmation';
import { type ClockSubpageParams, ClockLink } from '../ClockLink';
import { type Plans, parsePlans, toPlanRecord, parseTomatoStatus, type TomatoPlan, type TomatoStatus } from './plans';
import type { TomatoClockParams } from './TomatoClock';

export class Tomato extends Screen<ClockSubpageParams> {
  readonly state = observableState({
    list: [] as Plans,
    /** The plan in the edit dialog, including the changes so far. `undefined` if the dialog is closed. */
    editItem: undefined as TomatoPlan | undefined,
  });
  /** The position of the plan in the edit dialog, and the fields that the user has changed so far. */
  private editedPlan = { index: 0, changes: {} as Partial<TomatoPlan> };
  /** The timer's last reported status. */
  private data?: TomatoStatus;
  /** Whether this screen has already opened the running timer by itself. It does so only once. */
  private turn = false;
  private readonly pendingPlan = new PendingConfirmation(this, () => {
    // Don't update the list while the edit dialog is open: saving also sends the fields that the user hasn't changed,
    // and they must have the values that the dialog shows.
    if (!this.state.editItem) this.link.sendQueries('tomatolist');
  });

  readonly link: ClockLink = new ClockLink(this, this.params.params!.shebeiValue!.macAddress, {
    subscriptions: { PROWT: 1 },
    sendInitialQueries: () => this.link.sendQueries('tomatolist', 'tomato'),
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
    this.listen('getTomatoInfo', () => this.link.sendQueries('tomatolist', 'tomato'));
  }

  private applyStatus(status: TomatoStatus | undefined) {
    if (!status) return;
    this.data = status;
    const opensTimer = !this.turn && status.state === 'running' && this.state.list.length > 0;
    if (!opensTimer) return;
    this.turn = true;
    this.openTimer(status);
  }

  private openTimer(data: TomatoStatus) {
    const onGiveUp = () => (this.data = { ...this.data!, state: 'idle' });
    const params = { macAddress: this.link.mac, item: this.state.list[data.plan], index: data.plan, data, onGiveUp };
    this.navigation.navigate('SheBeiCaoZuoIndexWeatherTomatoClockScreen', params satisfies TomatoClockParams);
  }

  /** Opens the timer with this plan. If another plan is running or paused, asks the user first whether to switch. */
  startPlan(index: number) {
    const status = this.data;
    const areStatusAndPlansKnown = status !== undefined && status.plan in this.state.list;
    if (!areStatusAndPlansKnown) return;
    if (status.plan === index) return this.openTimer(status);
    const isTimerActive = status.state === 'running' || status.state === 'paused';
    if (isTimerActive) this.askToReplacePlan(status.plan, () => this.switchToPlan(index));
    else this.switchToPlan(index);
  }

  /** Says that another plan is active, and asks whether to end it. */
  private askToReplacePlan(activePlan: number, onConfirm: () => void) {
    const name = this.state.list[activePlan]?.name;
    const quotedName = name ? `"${name}"` : '';
    alert(joinTexts(t('WEATHER当前已有一个番茄钟正在运行'), quotedName, t('WEATHER当前已有一个番茄钟正在运行2')), '', [
      { text: t('YINXIANGINDEX取消') },
      { text: t('SC1000269'), onPress: onConfirm },
    ]);
  }

  private switchToPlan(plan: number) {
    this.link.commonSingleMessage('tomatofocus', plan);
    this.data = { ...this.data!, plan };
    this.openTimer(this.data);
  }

  openEditDialog(index: number) {
    this.editedPlan = { index, changes: {} };
    this.state.editItem = this.state.list[index];
  }

  changePlan(changes: Partial<TomatoPlan>) {
    Object.assign(this.editedPlan.changes, changes);
    if (this.state.editItem) this.state.editItem = { ...this.state.editItem, ...changes };
  }

  savePlan() {
    const { index, changes } = this.editedPlan;
    // The clock may have reported a newer plan meanwhile. It is `undefined` if it couldn't be parsed.
    const latestPlan = this.state.list[index] ?? this.state.editItem!;
    const plan = { ...latestPlan, ...changes };
    this.state.editItem = undefined;
    this.pendingPlan.expectConfirmation();
    showEntryOptimistically(this.state, 'list', index, plan, () =>
      this.link.broker.sendWhenConnected(() => this.link.publishListEntry('tomatoset', toPlanRecord(plan), index)),
    );
  }
}
