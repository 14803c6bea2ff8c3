/** Who is told of a device's alarms over one channel, and how many notices are left for it. */
import { bareAccount } from '../../accounts/account';
import { Screen, watched } from '../../navigation/Screen';
import { chinese } from '../../shell/i18n';
import { text } from '../../shell/backEnd/records';
import { type CreditParams, getCurUserServiceSurplusCount } from '../kit/credits/counts';
import { orderList } from '../kit/credits/orders';
import { channelOfReceivers, noticeChannels } from '../kit/settings/noticeChannels';
import { type DeviceProperty, Properties } from './properties';

export class Receivers extends Screen<CreditParams & { type: string }> {
  readonly channel = channelOfReceivers(this.params.type);
  readonly state = watched({
    /** Nothing until the back end has told it. */
    propertiesList: undefined as DeviceProperty[] | undefined,
    /** The form for a new receiver, and its text. */
    tianJiaVisable: false,
    tianJiaProperty: '',
    /** The receiver whose deletion is being asked about. */
    deleting: undefined as DeviceProperty | undefined,
    dangQianShengYuCiShu: '--',
  });
  readonly orders = orderList(this);
  private readonly receivers = new Properties(this, this.params.type, list => (this.state.propertiesList = list));

  protected override open() {
    void this.receivers.load();
    void this.orders.getLogs();
    void this.loadCount();
    this.listen('refGouMaiPinCi', () => void this.loadCount());
  }

  /** Also a refusal's `result` is shown: an empty count. */
  private async loadCount() {
    const answer = await getCurUserServiceSurplusCount(this, this.channel?.businessType ?? 0, this.params);
    if (answer) this.state.dangQianShengYuCiShu = text(answer.result);
  }

  /** The back end judges what was typed. */
  add() {
    const typed = bareAccount(this.state.tianJiaProperty);
    if (!typed) return this.toast(chinese('内容不能为空'));
    void this.receivers.add(typed);
    this.closeForm();
  }

  closeForm() {
    Object.assign(this.state, { tianJiaVisable: false, tianJiaProperty: '' });
  }

  delete() {
    const { deleting } = this.state;
    this.state.deleting = undefined;
    if (deleting) void this.receivers.delete(deleting.businessId);
  }

  buy() {
    const { sheBeiBusinessId, productBusinessId } = this.params;
    if (this.channel) this.place.navigate(this.channel.purchase, { sheBeiBusinessId, productBusinessId });
  }

  /** Whatever the ad switch says. */
  get offersVideo(): boolean {
    return this.channel === noticeChannels.wechat;
  }

  watchVideo() {
    this.place.navigate('JiLiShiPinScreen', { jiLiType: 'WXTZ', productBusinessId: this.params.productBusinessId });
  }
}
