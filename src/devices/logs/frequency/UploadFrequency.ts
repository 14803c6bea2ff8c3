/** How often a device uploads its records, the credits that it takes to change that, and the account's orders. */
import { type Place, Screen, watched } from '../../../navigation/Screen';
import { globals } from '../../../shell/globals';
import { ifLost } from '../../../shell/links/early';
import type { Report } from '../../../shell/links/report';
import { type CreditParams, getCurUserLogSurplusCount } from '../../kit/credits/counts';
import { orderList } from '../../kit/credits/orders';
import { Draft } from '../../kit/entry/Draft';
import { Busy } from '../../kit/line/Busy';
import { DeviceLink, presenceOf } from '../../kit/line/DeviceLink';
import { Unconfirmed } from '../../kit/line/Unconfirmed';
import { at, is, textOf } from '../../kit/readings/readings';
import type { Dialect } from './dialects';

/** Minutes or seconds. */
type Unit = 'M' | 'S';
const onWire = { M: 1, S: 0 };

export type FrequencyParams = CreditParams & { macAddress: string };

export class UploadFrequency extends Screen<FrequencyParams> {
  private readonly mac = this.params.macAddress ?? '';
  readonly state = watched({ dangQianShengYuCiShu: undefined as number | '--' | undefined });
  /** The unit is nothing until the device has told. */
  readonly form = new Draft({ pinCiDanWei: undefined as Unit | undefined, pinCiValue: '--' });
  /** Without it there is no page. */
  private readonly firstWord = new Unconfirmed(this, () => this.getAlislsMQ());
  readonly busy = new Busy(this, { toast: true });
  readonly orders = orderList(this);
  private readonly link: DeviceLink;

  constructor(
    place: Place<FrequencyParams>,
    readonly dialect: Dialect,
  ) {
    super(place);
    this.link = new DeviceLink(this, {
      connectQjMqtt: () => this.link.subscribe(dialect.from + this.mac, 0),
      reports: { ...presenceOf(this.mac), [dialect.from + this.mac]: report => this.reported(report) },
    });
  }

  protected override open() {
    void this.getCurUserLogSurplusCount();
    void this.orders.getLogs();
    this.firstWord.changed();
    this.link.open();
    this.link.whenLinked(() => this.getAlislsMQ(), { lacks: () => !this.form.told.pinCiDanWei });
    this.listen('refGouMaiPinCi', () => {
      void this.getCurUserLogSurplusCount();
      this.orders.reload();
    });
  }

  private async getCurUserLogSurplusCount() {
    const count = await getCurUserLogSurplusCount(this, this.params);
    this.state.dangQianShengYuCiShu = count ?? this.state.dangQianShengYuCiShu ?? '--';
  }

  /** At the opening and after a silence, but not with a change that had to wait: the answer would be taken for that to the change. */
  private getAlislsMQ() {
    const { to, read, readQos } = this.dialect;
    this.link.publish(to + this.mac, read(), readQos);
  }

  private reported(report: Report) {
    const { method, list, valueAt } = this.dialect;
    if (method && report['method'] !== method) return;
    const pinCiDanWei = (['M', 'S'] as const).find(unit => is(at(report[list], valueAt + 1), onWire[unit]));
    if (!pinCiDanWei) return;
    this.firstWord.told();
    this.form.reported({ pinCiDanWei, pinCiValue: textOf(at(report[list], valueAt)) ?? '--' });
    this.busy.answered();
  }

  get hasCredits(): boolean {
    return Number(this.state.dangQianShengYuCiShu) > 0;
  }

  get offersVideo(): boolean {
    return globals.isGuangGaoOpen && globals.curUserPhone.startsWith('+86');
  }

  get most(): number {
    return this.form.shown.pinCiDanWei === 'M' ? this.dialect.mostMinutes : 60;
  }

  chooseUnit(pinCiDanWei: Unit) {
    if (pinCiDanWei === this.form.shown.pinCiDanWei) return;
    this.form.change({ pinCiDanWei });
    this.wenDuSheBeiSet(pinCiDanWei === 'M' ? 5 : 60);
  }

  slide(value: number) {
    this.form.change({ pinCiDanWei: this.form.shown.pinCiDanWei, pinCiValue: String(value) });
  }

  /** In the unit that is shown. */
  wenDuSheBeiSet(value: number) {
    const { form, link, dialect } = this;
    const pair = `[${value},${onWire[form.shown.pinCiDanWei!]}]`;
    const send = () => link.command(() => link.publish(dialect.to + this.mac, dialect.set(pair)));
    this.busy.caoZuoZhongEnable();
    ifLost(
      () => form.drop(),
      () => form.send(send),
    );
  }

  buy() {
    const { sheBeiBusinessId, productBusinessId } = this.params;
    this.place.navigate('SheBeiCaoZuoGouMaiPinCiScreen', { sheBeiBusinessId, productBusinessId });
  }

  watchVideo() {
    this.place.navigate('JiLiShiPinScreen', { jiLiType: 'RZ', productBusinessId: this.params.productBusinessId });
  }
}
