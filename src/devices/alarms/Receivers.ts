/** The screen with the people who receive a device's alarms through one channel, and the credits for these notices. */
import { removeWhitespace } from '../../accounts/account';
import { Screen, observableState } from '../../navigation/Screen';
import { keepChinese } from '../../shell/i18n';
import { asText } from '../../shell/backEnd/records';
import { type CreditParams, getCurUserServiceSurplusCount } from '../kit/credits/creditCounts';
import { createOrderList } from '../kit/credits/orders';
import { findChannelByReceiversType, noticeChannels } from '../kit/settings/noticeChannels';
import { type DeviceProperty, PropertyList } from './PropertyList';

export class Receivers extends Screen<CreditParams & { type: string }> {
  readonly channel = findChannelByReceiversType(this.params.type);
  readonly state = observableState({
    /** The receivers. `undefined` until they are loaded. */
    propertiesList: undefined as DeviceProperty[] | undefined,
    hasLoadingFailed: false,
    /** Whether the form for a new receiver is open. */
    tianJiaVisable: false,
    /** The text in the form for a new receiver. */
    tianJiaProperty: '',
    /** The receiver that the user is asked to delete. `undefined` while the dialog is closed. */
    receiverToDelete: undefined as DeviceProperty | undefined,
    /** The number of credits that are left. "--" until it is loaded. */
    dangQianShengYuCiShu: '--',
  });
  readonly orders = createOrderList(this);
  private readonly receivers = new PropertyList(this, this.params.type, propertiesList =>
    Object.assign(this.state, { propertiesList, hasLoadingFailed: !propertiesList }),
  );

  protected override onOpen() {
    this.loadReceivers();
    void this.orders.getLogs();
    void this.loadCreditCount();
    this.listen('refGouMaiPinCi', () => {
      void this.loadCreditCount();
      this.orders.reload();
    });
  }

  loadReceivers() {
    this.state.hasLoadingFailed = false;
    void this.receivers.load();
  }

  /** Loads the number of credits. If the back end rejects the request, the screen shows no number. */
  private async loadCreditCount() {
    const answer = await getCurUserServiceSurplusCount(this, this.channel?.businessType ?? 0, this.params);
    if (answer) this.state.dangQianShengYuCiShu = asText(answer.result);
  }

  /**
   * Adds the receiver that the user has typed. Only the back end checks whether the text is valid. If it isn't, the
   * form stays open, so that the user can correct it.
   */
  addReceiver() {
    const { tianJiaProperty } = this.state;
    const newReceiver = removeWhitespace(tianJiaProperty);
    if (!newReceiver) return this.toast(keepChinese('内容不能为空'));
    void this.receivers.add(newReceiver, () => {
      // The user can close the waiting overlay and type the next receiver before the response arrives.
      if (tianJiaProperty === this.state.tianJiaProperty) this.closeForm();
    });
  }

  closeForm() {
    Object.assign(this.state, { tianJiaVisable: false, tianJiaProperty: '' });
  }

  deleteReceiver() {
    const { receiverToDelete } = this.state;
    this.state.receiverToDelete = undefined;
    if (receiverToDelete) void this.receivers.delete(receiverToDelete.businessId);
  }

  openPurchase() {
    const { sheBeiBusinessId, productBusinessId } = this.params;
    if (this.channel) this.navigation.navigate(this.channel.purchaseRoute, { sheBeiBusinessId, productBusinessId });
  }

  /**
   * Whether the notices are sent in WeChat. Only then a hint says who receives them, and the user can earn credits by
   * watching videos, even if ads are disabled.
   */
  get isWechat(): boolean {
    return this.channel === noticeChannels.wechat;
  }

  openRewardedVideo() {
    this.navigation.navigate('JiLiShiPinScreen', {
      jiLiType: 'WXTZ',
      productBusinessId: this.params.productBusinessId,
    });
  }
}
