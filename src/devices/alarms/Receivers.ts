/** Who is told of a device's alarms over one channel, and how many notices are left for it. */
import { withoutSpaces } from '../../accounts/account';
import { Screen, observableState } from '../../navigation/Screen';
import { keepChinese } from '../../shell/i18n';
import { asText } from '../../shell/backEnd/records';
import { type CreditParams, getCurUserServiceSurplusCount } from '../kit/credits/counts';
import { createOrderList } from '../kit/credits/orders';
import { findChannelByReceivers, noticeChannels } from '../kit/settings/noticeChannels';
import { type DeviceProperty, Properties } from './properties';

export class Receivers extends Screen<CreditParams & { type: string }> {
  readonly channel = findChannelByReceivers(this.params.type);
  readonly state = observableState({
    /** Nothing until the back end has told it. */
    propertiesList: undefined as DeviceProperty[] | undefined,
    /** The form for a new receiver, and its text. */
    tianJiaVisable: false,
    tianJiaProperty: '',
    /** The receiver whose deletion is being asked about. */
    receiverToDelete: undefined as DeviceProperty | undefined,
    dangQianShengYuCiShu: '--',
  });
  readonly orders = createOrderList(this);
  private readonly receivers = new Properties(this, this.params.type, list => (this.state.propertiesList = list));

  protected override onOpen() {
    void this.receivers.load();
    void this.orders.getLogs();
    void this.loadCount();
    this.listen('refGouMaiPinCi', () => void this.loadCount());
  }

  /** Also a refusal's `result` is shown: an empty count. */
  private async loadCount() {
    const answer = await getCurUserServiceSurplusCount(this, this.channel?.businessType ?? 0, this.params);
    if (answer) this.state.dangQianShengYuCiShu = asText(answer.result);
  }

  /** The back end judges what was typed. */
  add() {
    const typed = withoutSpaces(this.state.tianJiaProperty);
    if (!typed) return this.toast(keepChinese('内容不能为空'));
    void this.receivers.add(typed);
    this.closeForm();
  }

  closeForm() {
    Object.assign(this.state, { tianJiaVisable: false, tianJiaProperty: '' });
  }

  delete() {
    const { receiverToDelete } = this.state;
    this.state.receiverToDelete = undefined;
    if (receiverToDelete) void this.receivers.delete(receiverToDelete.businessId);
  }

  buy() {
    const { sheBeiBusinessId, productBusinessId } = this.params;
    if (this.channel) this.navigation.navigate(this.channel.purchaseRoute, { sheBeiBusinessId, productBusinessId });
  }

  /** Whatever the ad switch says. */
  get offersVideo(): boolean {
    return this.channel === noticeChannels.wechat;
  }

  watchVideo() {
    this.navigation.navigate('JiLiShiPinScreen', {
      jiLiType: 'WXTZ',
      productBusinessId: this.params.productBusinessId,
    });
  }
}
