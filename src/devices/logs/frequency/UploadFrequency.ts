/**
 * Sets how often a device uploads its readings. This needs credits, so the screen also shows credits and past orders.
 */
import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { globals } from '../../../shell/globals';
import { rollBackIfLost } from '../../../shell/links/optimisticUpdates';
import type { Report } from '../../../shell/links/report';
import { type CreditParams, getCurUserLogSurplusCount } from '../../kit/credits/creditCounts';
import { createOrderList } from '../../kit/credits/orders';
import { Draft } from '../../kit/entry/Draft';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { BrokerLink, repeatQueriesWhenOnline } from '../../kit/link/BrokerLink';
import { PendingConfirmation } from '../../kit/link/PendingConfirmation';
import { itemAt, equalsCode, parseShortText } from '../../kit/readings/readings';
import type { Dialect } from './dialects';

/** Minutes or seconds. */
type Unit = 'M' | 'S';
/** The codes of the units in messages to and from the device. */
const unitCodes = { M: 1, S: 0 };

export type FrequencyParams = CreditParams & { macAddress: string };

export class UploadFrequency extends Screen<FrequencyParams> {
  private readonly mac = this.params.macAddress ?? '';
  readonly state = observableState({
    /** The credits that are left. `undefined` until the back end responds, and "--" if the response has no number. */
    dangQianShengYuCiShu: undefined as number | '--' | undefined,
  });
  readonly form = new Draft({
    /** The unit of the interval. `undefined` until the device reports it. */
    pinCiDanWei: undefined as Unit | undefined,
    /** The time between two uploads. */
    pinCiValue: '--',
  });
  /** Repeats the query until the device replies. Until then, the screen shows only a loading indicator. */
  private readonly firstReport = new PendingConfirmation(this, () => this.getAlislsMQ());
  readonly busy = new BusyOverlay(this);
  readonly orders = createOrderList(this);
  private readonly link: BrokerLink;

  constructor(
    navigation: ScreenNavigation<FrequencyParams>,
    readonly dialect: Dialect,
  ) {
    super(navigation);
    this.link = new BrokerLink(this, {
      connectQjMqtt: () => this.link.subscribe(dialect.reportTopic + this.mac, 0),
      reportHandlers: {
        ...repeatQueriesWhenOnline(this.mac),
        [dialect.reportTopic + this.mac]: report => this.applyReport(report),
      },
    });
  }

  protected override onOpen() {
    void this.getCurUserLogSurplusCount();
    void this.orders.getLogs();
    this.firstReport.expectConfirmation();
    this.link.open();
    this.link.queryOnConnect(() => this.getAlislsMQ(), { needsData: () => !this.form.reported.pinCiDanWei });
    this.listen('refGouMaiPinCi', () => {
      void this.getCurUserLogSurplusCount();
      this.orders.reload();
    });
  }

  /** Loads the remaining credits. */
  private async getCurUserLogSurplusCount() {
    const count = await getCurUserLogSurplusCount(this, this.params);
    const lastKnownCount = this.state.dangQianShengYuCiShu;
    this.state.dangQianShengYuCiShu = count ?? lastKnownCount ?? '--';
  }

  /**
   * Queries the interval. Don't call this in `connectQjMqtt`, which also runs after a reconnect: a command that has
   * waited for the connection is sent at the same moment, and the reply to the query would look like the reply to that
   * command.
   */
  private getAlislsMQ() {
    const { commandTopic, formatQuery, queryQos } = this.dialect;
    this.link.publish(commandTopic + this.mac, formatQuery(), queryQos);
  }

  private applyReport(report: Report) {
    const { method, listField, valuePosition } = this.dialect;
    const mayContainFrequency = !method || report['method'] === method;
    if (!mayContainFrequency) return;
    const value = itemAt(report[listField], valuePosition);
    const unitCode = itemAt(report[listField], valuePosition + 1);
    const pinCiDanWei = (['M', 'S'] as const).find(unit => equalsCode(unitCode, unitCodes[unit]));
    if (!pinCiDanWei) return;
    this.firstReport.markConfirmed();
    this.form.applyReport({ pinCiDanWei, pinCiValue: parseShortText(value) ?? '--' });
    this.busy.hide();
  }

  get hasCredits(): boolean {
    return Number(this.state.dangQianShengYuCiShu) > 0;
  }

  /** Whether the user can earn credits with a video ad. Only for Chinese phone numbers. */
  get offersVideo(): boolean {
    return globals.isGuangGaoOpen && globals.curUserPhone.startsWith('+86');
  }

  /** The highest value of the slider, in the selected unit. */
  get maxValue(): number {
    return this.form.values.pinCiDanWei === 'M' ? this.dialect.maxMinutes : 60;
  }

  /** Sends the new unit with a default value. */
  chooseUnit(pinCiDanWei: Unit) {
    if (pinCiDanWei === this.form.values.pinCiDanWei) return;
    this.form.changeSettings({ pinCiDanWei });
    this.wenDuSheBeiSet(pinCiDanWei === 'M' ? 5 : 60);
  }

  /** Shows the value while the user drags the slider. */
  previewValue(value: number) {
    this.form.changeSettings({ pinCiDanWei: this.form.values.pinCiDanWei, pinCiValue: String(value) });
  }

  /** Sends a new interval, in the selected unit. */
  wenDuSheBeiSet(value: number) {
    const { form, link, dialect } = this;
    const valueAndUnit = `[${value},${unitCodes[form.values.pinCiDanWei!]}]`;
    const topic = dialect.commandTopic + this.mac;
    const sendCommand = () => link.sendWhenConnected(() => link.publish(topic, dialect.formatCommand(valueAndUnit)));
    this.busy.caoZuoZhongEnable();
    rollBackIfLost({ send: () => form.sendChanges(sendCommand), onLost: () => form.clearChanges() });
  }

  buyCredits() {
    const { sheBeiBusinessId, productBusinessId } = this.params;
    this.navigation.navigate('SheBeiCaoZuoGouMaiPinCiScreen', { sheBeiBusinessId, productBusinessId });
  }

  openRewardedVideo() {
    this.navigation.navigate('JiLiShiPinScreen', { jiLiType: 'RZ', productBusinessId: this.params.productBusinessId });
  }
}
