/** How often a device uploads its records, the credits that it takes to change that, and the account's orders. */
import { type Place, Screen, watched } from '../../../navigation/Screen';
import { globals } from '../../../shell/globals';
import { showEarly } from '../../../shell/links/early';
import type { Report } from '../../../shell/links/report';
import { type CreditParams, getCurUserLogSurplusCount } from '../../kit/credits/counts';
import { orderList } from '../../kit/credits/orders';
import { Busy } from '../../kit/line/Busy';
import { DeviceLink, presenceOf } from '../../kit/line/DeviceLink';
import { at, is, textOf } from '../../kit/readings/readings';
import type { Dialect } from './dialects';

/** Minutes or seconds. */
type Unit = 'M' | 'S';
const onWire = { M: 1, S: 0 };

export type FrequencyParams = CreditParams & { macAddress: string };

export class UploadFrequency extends Screen<FrequencyParams> {
  private readonly mac = this.params.macAddress ?? '';
  readonly state = watched({
    pinCiDanWei: 'M' as Unit,
    /** As the device reported it. */
    pinCiValue: '5',
    /** The slider that the user has moved since the device last answered, and where to. */
    dangQianBianJiXiang: undefined as Unit | undefined,
    dangQianBianJiXiangValue: 1,
    /** What the next report counts as the answer to. */
    tiJiaoLeiXing: 'firstRead' as 'firstRead' | 'change' | undefined,
    dangQianShengYuCiShu: undefined as number | undefined,
  });
  readonly busy = new Busy(this, { toast: true });
  readonly orders = orderList(this);
  private readonly link: DeviceLink;

  constructor(
    place: Place<FrequencyParams>,
    readonly dialect: Dialect,
  ) {
    super(place);
    this.link = new DeviceLink(this, {
      renewOn: [],
      connectQjMqtt: () => this.link.subscribe(dialect.from + this.mac, 0),
      reports: { ...presenceOf(this.mac), [dialect.from + this.mac]: report => this.reported(report) },
    });
  }

  protected override open() {
    void this.getCurUserLogSurplusCount();
    void this.orders.getLogs();
    this.link.open();
    this.link.whenLinked(() => this.getAlislsMQ(), { lacks: () => this.state.tiJiaoLeiXing === 'firstRead' });
    this.listen('refGouMaiPinCi', () => {
      void this.getCurUserLogSurplusCount();
      this.orders.reload();
    });
  }

  private async getCurUserLogSurplusCount() {
    const count = await getCurUserLogSurplusCount(this, this.params);
    if (count !== undefined) this.state.dangQianShengYuCiShu = count;
  }

  /** At the opening and after a silence, but not with a change that had to wait: the answer would be taken for that to the change. */
  private getAlislsMQ() {
    const { to, read, readQos } = this.dialect;
    this.link.publish(to + this.mac, read(), readQos);
  }

  private reported(report: Report) {
    const { method, list, valueAt } = this.dialect;
    const { state } = this;
    if (method && report['method'] !== method) return;
    const unit = (['M', 'S'] as const).find(one => is(at(report[list], valueAt + 1), onWire[one]));
    if (!unit) return;
    if (state.tiJiaoLeiXing) {
      state.dangQianBianJiXiang = state.tiJiaoLeiXing = undefined;
      this.busy.answered();
    }
    if (state.dangQianBianJiXiang !== unit)
      Object.assign(state, { pinCiDanWei: unit, pinCiValue: textOf(at(report[list], valueAt)) ?? '--' });
  }

  get hasCredits(): boolean {
    return (this.state.dangQianShengYuCiShu ?? 0) > 0;
  }

  get offersVideo(): boolean {
    return globals.isGuangGaoOpen && globals.curUserPhone.startsWith('+86');
  }

  /** The user's own value until the device has answered it. */
  get shownValue(): string {
    const { dangQianBianJiXiang, dangQianBianJiXiangValue, pinCiDanWei, pinCiValue } = this.state;
    return dangQianBianJiXiang === pinCiDanWei ? String(dangQianBianJiXiangValue) : pinCiValue;
  }

  get most(): number {
    return this.state.pinCiDanWei === 'M' ? this.dialect.mostMinutes : 60;
  }

  switchUnit() {
    const pinCiDanWei = this.state.pinCiDanWei === 'M' ? 'S' : 'M';
    showEarly(this.state, { pinCiDanWei }, () => this.wenDuSheBeiSet(pinCiDanWei === 'M' ? 5 : 60));
  }

  slide(value: number) {
    Object.assign(this.state, { dangQianBianJiXiang: this.state.pinCiDanWei, dangQianBianJiXiangValue: value });
  }

  /** In the unit that is shown. */
  wenDuSheBeiSet(value: number) {
    const pair = `[${value},${onWire[this.state.pinCiDanWei]}]`;
    this.state.tiJiaoLeiXing = 'change';
    this.busy.caoZuoZhongEnable();
    this.link.command(() => this.link.publish(this.dialect.to + this.mac, this.dialect.set(pair)));
  }

  buy() {
    const { sheBeiBusinessId, productBusinessId } = this.params;
    this.place.navigate('SheBeiCaoZuoGouMaiPinCiScreen', { sheBeiBusinessId, productBusinessId });
  }

  watchVideo() {
    this.place.navigate('JiLiShiPinScreen', { jiLiType: 'RZ', productBusinessId: this.params.productBusinessId });
  }
}
