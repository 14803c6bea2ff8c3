/** The limits of one channel of a generator. They are written whole, and shown as they were last reported. */
import { type ScreenNavigation, Screen } from '../../../navigation/Screen';
import { stopwatch } from '../../../platform/timers';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { rollBackIfLost } from '../../../shell/links/optimistic';
import { Draft } from '../../kit/entry/Draft';
import { Keypad } from '../../kit/entry/Keypad';
import type { LinkRouteParams } from '../../kit/link/MultiTransportLink';
import { PendingConfirmation } from '../../kit/link/PendingConfirmation';
import { toRawNumber } from '../../kit/readings/decimals';
import type { GeneratorKind } from '../kinds';
import { type Limits, limitValues, queryText, parseLimits } from '../protocol';
import { PwmLink } from '../PwmLink';
import { type Bound, type Range, rangeFactories } from './ranges';

export interface LimitsParams extends LinkRouteParams {
  title: string;
  macAddress: string;
  channel: 0 | 1;
}

export class PwmSettingPage extends Screen<LimitsParams> {
  /** Every write is whole, so it takes along what has gone out and has no answer yet: a quick third would undo the second. */
  private readonly form = new Draft<Partial<Limits>>({});
  readonly keypad = new Keypad(this);
  readonly link = new PwmLink(this, {
    macAddress: this.params.macAddress ?? '',
    from: this.params,
    queries: ['find', 'CH-SETTING', 'findport'],
    needsData: () => !this.limits || this.isStale,
    paramHandlers: { 'CH-SETTING': param => this.applyLimits(param) },
  });
  private readonly channel = this.params.channel ?? 0;
  private unansweredCount = 0;
  /** The line was away, and another phone may have changed the limits. What is tapped now goes out once they are told. */
  private isStale = false;
  /** In ms since the first report after an outage. What soon follows is taken for answers to the pages' questions. */
  private timeSinceFirstReport = () => Infinity;
  private timeSinceChange = () => Infinity;
  /** One that the generator has missed must not go out with the next change, long after. */
  private readonly pendingLimits = new PendingConfirmation(this, () =>
    this.link.broker.publish(`APPWT${this.params.macAddress}`, queryText('CH-SETTING')),
  );

  constructor(
    navigation: ScreenNavigation<LimitsParams>,
    private readonly kind: GeneratorKind,
  ) {
    super(navigation);
  }

  protected override onOpen() {
    this.listen('mqttChongLian', () => (this.isStale = true));
    this.link.open();
  }

  protected override onClose() {
    this.forgetOldChanges();
    // What was tapped goes out, also if nobody has told the limits yet.
    if (this.isStale && this.unansweredCount) this.sendLimits(false);
    this.link.close();
    emit(this.kind.subpageClosedEvent);
  }

  private applyLimits(param: unknown[]): boolean {
    const reportedLimits = parseLimits(this.kind.layout, param);
    if (!reportedLimits.every(Boolean)) return false;
    this.form.applyReport(reportedLimits[this.channel]!);
    this.forgetOldChanges();
    if (this.isStale) this.timeSinceFirstReport = stopwatch();
    if (this.pendingLimits.hasTimedOut || (this.timeSinceFirstReport() > 5000 && --this.unansweredCount <= 0))
      this.forgetChanges();
    if (this.isStale && this.unansweredCount) this.sendLimits(false);
    this.isStale = false;
    return true;
  }

  /** The phone may have been away since: others have set the limits. While it is in use the page has asked again by then. */
  private forgetOldChanges(): void {
    if (this.timeSinceChange() > 15_000) this.forgetChanges();
  }

  private forgetChanges(): void {
    this.pendingLimits.markConfirmed();
    this.form.clearChanges();
    this.unansweredCount = 0;
  }

  /** A slider stays where it was left, all else waits for the generator's word. */
  get limits(): Limits | undefined {
    const { reported, values } = this.form;
    return 'analogMax' in reported ? ({ ...reported, analogMax: values.analogMax } as Limits) : undefined;
  }

  get ranges(): Range[] {
    const { limits } = this;
    return limits ? rangeFactories[this.kind.name].map(createRange => createRange(limits)) : [];
  }

  edit({ isCrossed }: Range, { title, keypad, parseInput }: Bound): void {
    this.keypad.open({
      ...keypad,
      title,
      send: (number, { typed, unit }) => {
        // No frequency at all is no limit.
        if (typed || !keypad.frequency) this.write(parseInput(number, unit), isCrossed);
      },
    });
  }

  /** 0 off; the analog input sets 1 the frequency, 2 the duty. */
  setAnalogControl(analogControlMode: number): void {
    this.write({ analogControlMode });
  }

  setAnalogMax(volts: number): void {
    this.write({ analogMax: toRawNumber(volts, 1) ?? 0 });
  }

  private write(change: Partial<Limits>, isCrossed?: Range['isCrossed']): void {
    const { limits } = this;
    if (!limits) return;
    this.forgetOldChanges();
    if (isCrossed?.({ ...limits, ...this.form.changes, ...change })) return this.toastAtTop(t('下限值只能低于上限值'));
    this.form.change(change);
    this.timeSinceChange = stopwatch();
    this.unansweredCount++;
    this.pendingLimits.markSent();
    const sendAfterReconnect = () => this.sendLimits(this.link.connType === 1);
    const command = () => this.link.command(() => this.sendLimits(), sendAfterReconnect);
    rollBackIfLost(() => this.forgetChanges(), command);
  }

  /** Nothing is held back on Bluetooth or the LAN: only the broker's line was away. */
  private sendLimits(isStale = this.isStale && this.link.connType === 1): void {
    this.isStale = isStale;
    const { layout, limitMethods, spaceBeforeTime } = this.kind;
    const values = limitValues(layout, { ...this.limits!, ...this.form.changes });
    if (!isStale) this.link.sheBeiSet(limitMethods[this.channel]!, values, spaceBeforeTime);
  }
}
