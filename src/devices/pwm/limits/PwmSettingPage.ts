/**
 * The screen with the limits of a generator's channel. Each command sends all limits, even if the user changes only
 * one.
 */
import { type ScreenNavigation, Screen } from '../../../navigation/Screen';
import { startStopwatch } from '../../../platform/timers';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { transports } from '../../../shell/links/LanLink';
import { rollBackIfLost } from '../../../shell/links/optimisticUpdates';
import { Draft } from '../../kit/entry/Draft';
import { Keypad } from '../../kit/entry/Keypad';
import type { LinkRouteParams } from '../../kit/link/MultiTransportLink';
import { PendingConfirmation } from '../../kit/link/PendingConfirmation';
import { toRawNumber } from '../../kit/readings/decimals';
import type { GeneratorKind } from '../generatorKinds';
import { type Limits, toLimitList, formatQuery, parseLimits } from '../protocol';
import { PwmLink } from '../PwmLink';
import { type Bound, type Range, rangeFactories } from './ranges';

export interface LimitsParams extends LinkRouteParams {
  title: string;
  macAddress: string;
  channel: 0 | 1;
}

/**
 * The longest time between the replies to the queries after a reconnect, in ms. Both this screen and the previous one
 * query the limits again. Reports that arrive within this time after the first report count as replies to these
 * queries, not as replies to commands.
 */
const queryReplyWindow = 5000;

export class PwmSettingPage extends Screen<LimitsParams> {
  /**
   * The reported limits, and the changes that the generator hasn't confirmed yet. Each command must include those
   * changes. Otherwise it would undo them.
   */
  private readonly form = new Draft<Partial<Limits>>({});
  readonly keypad = new Keypad(this);
  readonly link = new PwmLink(this, {
    macAddress: this.params.macAddress ?? '',
    inheritedLink: this.params,
    queries: ['find', 'CH-SETTING', 'findport'],
    needsData: () => !this.limits || this.areLimitsStale,
    paramHandlers: { 'CH-SETTING': param => this.applyLimits(param) },
  });
  private readonly channel = this.params.channel ?? 0;
  /** The number of commands that the generator hasn't replied to. */
  private unansweredCount = 0;
  /**
   * Set after the broker was disconnected, because another phone may have changed the limits meanwhile. The user's
   * changes are then sent when the generator has reported its limits again.
   */
  private areLimitsStale = false;
  /** Returns the time since the first report after a reconnect, in ms. */
  private timeSinceFirstReport = () => Infinity;
  /** Returns the time since the user's last change, in ms. */
  private timeSinceChange = () => Infinity;
  /**
   * Queries the limits if the generator doesn't reply to a command. Otherwise a lost change would be sent with the next
   * change, which may be much later.
   */
  private readonly pendingLimits = new PendingConfirmation(this, () =>
    this.link.broker.publish(`APPWT${this.params.macAddress}`, formatQuery('CH-SETTING')),
  );

  constructor(
    navigation: ScreenNavigation<LimitsParams>,
    private readonly kind: GeneratorKind,
  ) {
    super(navigation);
  }

  protected override onOpen() {
    this.listen('mqttChongLian', () => (this.areLimitsStale = true));
    this.link.open();
  }

  protected override onClose() {
    this.clearOldChanges();
    // Send the changes that still wait for the generator to report its limits.
    if (this.areLimitsStale && this.unansweredCount > 0) this.sendLimits();
    this.link.close();
    emit(this.kind.subpageClosedEvent);
  }

  /** Applies a report with the limits of all channels. Returns whether it was valid. */
  private applyLimits(param: unknown[]): boolean {
    const reportedLimits = parseLimits(this.kind.layout, param);
    const areAllValid = reportedLimits.every(Boolean);
    if (!areAllValid) return false;
    this.form.applyReport(reportedLimits[this.channel]!);
    this.clearOldChanges();
    const isFirstAfterReconnect = this.areLimitsStale;
    if (isFirstAfterReconnect) this.timeSinceFirstReport = startStopwatch();
    this.clearConfirmedChanges();
    const hasWaitingChanges = this.unansweredCount > 0;
    if (isFirstAfterReconnect && hasWaitingChanges) this.sendLimits();
    this.areLimitsStale = false;
    return true;
  }

  /** Runs for each report. Clears the changes if the generator has replied to all commands. */
  private clearConfirmedChanges(): void {
    // The screen has queried the limits again, so this report shows the present ones, whatever was sent before.
    if (this.pendingLimits.hasTimedOut) return this.clearChanges();
    const isReplyToQuery = this.timeSinceFirstReport() <= queryReplyWindow;
    if (isReplyToQuery) return;
    this.unansweredCount--;
    if (this.unansweredCount <= 0) this.clearChanges();
  }

  /**
   * Discards unconfirmed changes after a while. This matters when the app was in the background, because other users
   * may have changed the limits meanwhile. While the app is in use, `pendingLimits` finds lost changes sooner.
   */
  private clearOldChanges(): void {
    if (this.timeSinceChange() > 15_000) this.clearChanges();
  }

  private clearChanges(): void {
    this.pendingLimits.markConfirmed();
    this.form.clearChanges();
    this.unansweredCount = 0;
  }

  /**
   * The reported limits. Only `analogMax`, which has a slider, shows a change before the generator confirms it.
   * `undefined` until the limits are reported.
   */
  get limits(): Limits | undefined {
    const { reported, values } = this.form;
    const hasReported = 'analogMax' in reported;
    return hasReported ? ({ ...reported, analogMax: values.analogMax } as Limits) : undefined;
  }

  get ranges(): Range[] {
    const { limits } = this;
    return limits ? rangeFactories[this.kind.name].map(createRange => createRange(limits)) : [];
  }

  editBound({ isOutOfOrder }: Range, { title, keypad, parseInput }: Bound): void {
    this.keypad.open({
      ...keypad,
      title,
      send: (numberText, { unit }) => {
        const change = parseInput(numberText, unit);
        if (change) this.changeLimits(change, isOutOfOrder);
        else this.toastAtTop(t('DIANJI输入数值错误'));
      },
    });
  }

  /** Sets what the analog input controls: one of `analogTargets`. */
  setAnalogControl(analogControlMode: number): void {
    this.changeLimits({ analogControlMode });
  }

  setAnalogMax(volts: number): void {
    this.changeLimits({ analogMax: toRawNumber(volts, 1) ?? 0 });
  }

  /** Sends a change. If the limits of a range would be out of order, only shows a toast. */
  private changeLimits(change: Partial<Limits>, isOutOfOrder?: Range['isOutOfOrder']): void {
    const { limits } = this;
    if (!limits) return;
    this.clearOldChanges();
    const newLimits = { ...limits, ...this.form.changes, ...change };
    if (isOutOfOrder?.(newLimits)) return this.toastAtTop(t('下限值只能低于上限值'));
    this.form.changeSettings(change);
    this.timeSinceChange = startStopwatch();
    this.unansweredCount++;
    this.pendingLimits.expectConfirmation();
    const sendNowOrAfterReport = () => {
      // `applyLimits` sends the limits after the next report. Commands over Bluetooth and the LAN don't wait for it.
      const mustWaitForReport = this.areLimitsStale && this.link.connType === transports.broker;
      if (!mustWaitForReport) this.sendLimits();
    };
    const afterWaiting = () => {
      this.areLimitsStale = true;
      sendNowOrAfterReport();
    };
    rollBackIfLost({
      send: () => this.link.sendWhenConnected(sendNowOrAfterReport, { afterWaiting }),
      onLost: () => this.clearChanges(),
    });
  }

  private sendLimits(): void {
    this.areLimitsStale = false;
    const { layout, limitMethods, spaceBeforeTime } = this.kind;
    const values = toLimitList(layout, { ...this.limits!, ...this.form.changes });
    this.link.sheBeiSet(limitMethods[this.channel]!, values, spaceBeforeTime);
  }
}
