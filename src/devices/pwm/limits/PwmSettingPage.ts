/** The limits of one channel of a generator. They are written whole, and shown as they were last reported. */
import { type Place, Screen } from '../../../navigation/Screen';
import { stopwatch } from '../../../platform/waiting';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { ifLost } from '../../../shell/links/early';
import { Draft } from '../../kit/entry/Draft';
import { Keypad } from '../../kit/entry/Keypad';
import type { HandedOver } from '../../kit/line/ThreeWayLink';
import { Unconfirmed } from '../../kit/line/Unconfirmed';
import { rawOf } from '../../kit/readings/decimals';
import type { Kind } from '../kinds';
import { type Limits, limitSlots, queryText, readLimits } from '../protocol';
import { PwmLink } from '../PwmLink';
import { type Bound, type Range, ranges } from './ranges';

export interface LimitsParams extends HandedOver {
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
    asks: ['find', 'CH-SETTING', 'findport'],
    lacks: () => !this.limits || this.isStale,
    takes: { 'CH-SETTING': param => this.takeLimits(param) },
  });
  private readonly channel = this.params.channel ?? 0;
  private unanswered = 0;
  /** The line was away, and another phone may have changed the limits. What is tapped now goes out once they are told. */
  private isStale = false;
  /** In ms since the first report after an outage. What soon follows is taken for answers to the pages' questions. */
  private sinceTold = () => Infinity;
  private sinceChange = () => Infinity;
  /** One that the generator has missed must not go out with the next change, long after. */
  private readonly newLimits = new Unconfirmed(this, () =>
    this.link.broker.publish(`APPWT${this.params.macAddress}`, queryText('CH-SETTING')),
  );

  constructor(
    place: Place<LimitsParams>,
    private readonly kind: Kind,
  ) {
    super(place);
  }

  protected override open() {
    this.listen('mqttChongLian', () => (this.isStale = true));
    this.link.open();
  }

  protected override close() {
    this.forgetOld();
    // What was tapped goes out, also if nobody has told the limits yet.
    if (this.isStale && this.unanswered) this.send(false);
    this.link.close();
    emit(this.kind.event);
  }

  private takeLimits(param: unknown[]): boolean {
    const read = readLimits(this.kind.layout, param);
    if (!read.every(Boolean)) return false;
    this.form.reported(read[this.channel]!);
    this.forgetOld();
    if (this.isStale) this.sinceTold = stopwatch();
    if (this.newLimits.isInDoubt || (this.sinceTold() > 5000 && --this.unanswered <= 0)) this.forgetChanges();
    if (this.isStale && this.unanswered) this.send(false);
    this.isStale = false;
    return true;
  }

  /** The phone may have been away since: others have set the limits. While it is in use the page has asked again by then. */
  private forgetOld(): void {
    if (this.sinceChange() > 15_000) this.forgetChanges();
  }

  private forgetChanges(): void {
    this.newLimits.told();
    this.form.drop();
    this.unanswered = 0;
  }

  /** A slider stays where it was left, all else waits for the generator's word. */
  get limits(): Limits | undefined {
    const { told, shown } = this.form;
    return 'analogMax' in told ? ({ ...told, analogMax: shown.analogMax } as Limits) : undefined;
  }

  get ranges(): Range[] {
    const { limits } = this;
    return limits ? ranges[this.kind.name].map(rangeOf => rangeOf(limits)) : [];
  }

  edit({ isCrossed }: Range, { title, entry, entered }: Bound): void {
    this.keypad.open({
      ...entry,
      title,
      send: (number, { typed, unit }) => {
        // No frequency at all is no limit.
        if (typed || !entry.frequency) this.write(entered(number, unit), isCrossed);
      },
    });
  }

  /** 0 off; the analog input sets 1 the frequency, 2 the duty. */
  setAnalogControl(analogControlMode: number): void {
    this.write({ analogControlMode });
  }

  setAnalogMax(volts: number): void {
    this.write({ analogMax: rawOf(volts, 1) ?? 0 });
  }

  private write(change: Partial<Limits>, isCrossed?: Range['isCrossed']): void {
    const { limits } = this;
    if (!limits) return;
    this.forgetOld();
    if (isCrossed?.({ ...limits, ...this.form.changes, ...change })) return this.toastAtTop(t('下限值只能低于上限值'));
    this.form.change(change);
    this.sinceChange = stopwatch();
    this.unanswered++;
    this.newLimits.changed();
    const again = () => this.send(this.link.connType === 1);
    const order = () => this.link.command(() => this.send(), again);
    ifLost(() => this.forgetChanges(), order);
  }

  /** Nothing is held back on Bluetooth or the LAN: only the broker's line was away. */
  private send(isStale = this.isStale && this.link.connType === 1): void {
    this.isStale = isStale;
    const { layout, limitWrites, limitBlank } = this.kind;
    const slots = limitSlots(layout, { ...this.limits!, ...this.form.changes });
    if (!isStale) this.link.sheBeiSet(limitWrites[this.channel]!, slots, limitBlank);
  }
}
