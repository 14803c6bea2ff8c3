/** How often a device uploads its records, the credits that it takes to change that, and the account's orders. */
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { globals } from '../../../shell/globals';
import { rollBackIfLost } from '../../../shell/links/optimistic';
import type { Report } from '../../../shell/links/report';
import { type CreditParams, getCurUserLogSurplusCount } from '../../kit/credits/counts';
import { createOrderList } from '../../kit/credits/orders';
import { Draft } from '../../kit/entry/Draft';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { DeviceLink, presenceHandler } from '../../kit/link/DeviceLink';
import { PendingConfirmation } from '../../kit/link/PendingConfirmation';
import { itemAt, isCode, textOf } from '../../kit/readings/readings';
import type { Dialect } from './dialects';

/** Minutes or seconds. */
type Unit = 'M' | 'S';
const wireUnits = { M: 1, S: 0 };

export type FrequencyParams = CreditParams & { macAddress: string };

export class UploadFrequency extends Screen<FrequencyParams> {
  private readonly mac = this.params.macAddress ?? '';
  readonly state = observableState({ dangQianShengYuCiShu: undefined as number | '--' | undefined });
  /** The unit is nothing until the device has told. */
  readonly form = new Draft({ pinCiDanWei: undefined as Unit | undefined, pinCiValue: '--' });
  /** Without it there is no page. */
  private readonly firstReport = new PendingConfirmation(this, () => this.getAlislsMQ());
  readonly busy = new BusyOverlay(this, { toast: true });
  readonly orders = createOrderList(this);
  private readonly link: DeviceLink;

  constructor(
    navigation: ScreenNavigation<FrequencyParams>,
    readonly dialect: Dialect,
  ) {
    super(navigation);
    this.link = new DeviceLink(this, {
      connectQjMqtt: () => this.link.subscribe(dialect.reportTopic + this.mac, 0),
      reportHandlers: {
        ...presenceHandler(this.mac),
        [dialect.reportTopic + this.mac]: report => this.applyReport(report),
      },
    });
  }

  protected override onOpen() {
    void this.getCurUserLogSurplusCount();
    void this.orders.getLogs();
    this.firstReport.markSent();
    this.link.open();
    this.link.onConnected(() => this.getAlislsMQ(), { needsData: () => !this.form.reported.pinCiDanWei });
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
    const { commandTopic, formatQuery, queryQos } = this.dialect;
    this.link.publish(commandTopic + this.mac, formatQuery(), queryQos);
  }

  private applyReport(report: Report) {
    const { method, listField, valueAt } = this.dialect;
    if (method && report['method'] !== method) return;
    const pinCiDanWei = (['M', 'S'] as const).find(unit =>
      isCode(itemAt(report[listField], valueAt + 1), wireUnits[unit]),
    );
    if (!pinCiDanWei) return;
    this.firstReport.markConfirmed();
    this.form.applyReport({ pinCiDanWei, pinCiValue: textOf(itemAt(report[listField], valueAt)) ?? '--' });
    this.busy.hide();
  }

  get hasCredits(): boolean {
    return Number(this.state.dangQianShengYuCiShu) > 0;
  }

  get offersVideo(): boolean {
    return globals.isGuangGaoOpen && globals.curUserPhone.startsWith('+86');
  }

  get maxValue(): number {
    return this.form.values.pinCiDanWei === 'M' ? this.dialect.maxMinutes : 60;
  }

  chooseUnit(pinCiDanWei: Unit) {
    if (pinCiDanWei === this.form.values.pinCiDanWei) return;
    this.form.change({ pinCiDanWei });
    this.wenDuSheBeiSet(pinCiDanWei === 'M' ? 5 : 60);
  }

  previewValue(value: number) {
    this.form.change({ pinCiDanWei: this.form.values.pinCiDanWei, pinCiValue: String(value) });
  }

  /** In the unit that is shown. */
  wenDuSheBeiSet(value: number) {
    const { form, link, dialect } = this;
    const valueAndUnit = `[${value},${wireUnits[form.values.pinCiDanWei!]}]`;
    const send = () =>
      link.command(() => link.publish(dialect.commandTopic + this.mac, dialect.formatCommand(valueAndUnit)));
    this.busy.caoZuoZhongEnable();
    rollBackIfLost(
      () => form.clearChanges(),
      () => form.send(send),
    );
  }

  buy() {
    const { sheBeiBusinessId, productBusinessId } = this.params;
    this.navigation.navigate('SheBeiCaoZuoGouMaiPinCiScreen', { sheBeiBusinessId, productBusinessId });
  }

  watchVideo() {
    this.navigation.navigate('JiLiShiPinScreen', { jiLiType: 'RZ', productBusinessId: this.params.productBusinessId });
  }
}
