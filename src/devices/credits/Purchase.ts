/** The screen that sells one kind of credits for a device's product. The user pays with WeChat. */
import { type ScreenNavigation, Screen, observableState } from '../../navigation/Screen';
import { wechat } from '../../platform/partners/wechat';
import { startStopwatch } from '../../platform/timers';
import { alert } from '../../shell/alerts';
import { errorMessage } from '../../shell/errors';
import { emit } from '../../shell/events';
import { joinTexts, t, type TextKey } from '../../shell/i18n';
import { asOptionalNumber, parseRecords, asText } from '../../shell/backEnd/records';
import type { Endpoint } from '../../shell/backEnd/rest';
import { settings } from '../../shell/settings';
import { type CreditParams, logCreditsType } from '../kit/credits/creditCounts';
import { loadList } from '../kit/lists/loadList';
import { noticeChannels } from '../kit/settings/noticeChannels';

export interface CreditKind {
  businessType: number;
  /** The `type` of the product that is selected at first. */
  selectType: string;
  heading: TextKey;
}

const { phone, sms, email, wechat: byWechat } = noticeChannels;
export const creditKinds = {
  logs: { businessType: logCreditsType, selectType: '1', heading: 'GOUMAIINDEX选择购买产品' },
  phone: { businessType: phone.businessType, selectType: '11', heading: 'GOUMAIINDEX选择语音电话通知产品' },
  sms: { businessType: sms.businessType, selectType: '21', heading: 'GOUMAIINDEX选择短信通知产品' },
  email: { businessType: email.businessType, selectType: '31', heading: 'GOUMAIINDEX选择邮件通知产品' },
  wechat: { businessType: byWechat.businessType, selectType: '21', heading: 'GOUMAIINDEX选择微信通知产品' },
} satisfies Record<string, CreditKind>;

export interface ServiceProduct {
  type: string;
  /** The number of credits. */
  quantity: string;
  /** In Chinese and English, separated by "|". */
  unit: string;
  /** How long the credits are valid, in months. */
  validTime: string;
  /** The price for the whole quantity, in fen (hundredths of a yuan). */
  price: number | undefined;
}
const productFields = { type: asText, quantity: asText, unit: asText, validTime: asText, price: asOptionalNumber };

const endpoints = {
  products: { path: '/api/serviceProduct/getServiceProductByProductId', query: ['businessType', 'productBusinessId'] },
  order: {
    path: '/api/wxPay/unifiedOrder',
    method: 'GET',
    query: ['type', 'productBusinessId', 'deviceBusinessId'],
    signInExpiryField: 'none',
  },
} satisfies Record<string, Endpoint>;

/** The values that the back end creates for a payment. The app passes them on to WeChat unchanged. */
type Order = Record<'partnerid' | 'prepayid' | 'noncestr' | 'timestamp' | 'sign', string>;
interface OrderResponse {
  msg?: unknown;
  data?: Order | null;
}

/**
 * How long creating an order may take, in ms. After that, the order counts as lost, and the user can order the product
 * again.
 */
const orderTimeout = 10_000;
/**
 * How long after the tap WeChat may still open, in ms. If creating the order takes longer, WeChat doesn't open, because
 * the user no longer expects it.
 */
const maxOrderAge = 60_000;

export class Purchase extends Screen<CreditParams> {
  readonly state = observableState({
    /** The `type` of the selected product. */
    selectType: '',
    /** The payment method. */
    zhiFuFangShi: 'wechat' as 'wechat' | 'other',
    /**
     * "Buy again": the user has paid. The next tap on the button only resets it, so that nobody buys twice by accident.
     */
    jiXuGouMai: false,
    /** The products to choose from. `undefined` until they are loaded. */
    services: undefined as ServiceProduct[] | undefined,
    hasLoadingFailed: false,
  });

  /**
   * The purchase that the user has started last. While the back end creates its order, `pendingType` is the product's
   * `type`, and `submit` ignores further taps for this product.
   */
  private latestPurchase?: { pendingType: string | undefined };

  constructor(
    navigation: ScreenNavigation<CreditParams>,
    readonly kind: CreditKind,
  ) {
    super(navigation);
    this.state.selectType = kind.selectType;
  }

  protected override onOpen() {
    void this.getServiceProductByProductBusinessId();
  }

  protected override onClose() {
    emit('refGouMaiPinCi');
  }

  /** Loads the products. */
  getServiceProductByProductBusinessId() {
    const values = { ...this.params, businessType: this.kind.businessType };
    return loadList(this, this.state, endpoints.products, values, result => {
      this.state.services = parseRecords<ServiceProduct>(result, productFields);
    });
  }

  /** Orders the selected product and pays for it. */
  async submit() {
    const { state } = this;
    const isOrderPending = this.latestPurchase?.pendingType === state.selectType;
    if (isOrderPending) return;
    if (state.jiXuGouMai) {
      state.jiXuGouMai = false;
      return;
    }
    if (!this.canOrder()) return this.toast(t('GOUMAIINDEX未选择'));
    await this.orderAndPay();
  }

  /**
   * Whether the list contains the selected product, so that the user has seen its price. If the back end's list is
   * empty, the initial product can be ordered.
   */
  private canOrder(): boolean {
    const { services, selectType } = this.state;
    if (!services) return false;
    return services.length === 0 || services.some(({ type }) => type === selectType);
  }

  private async orderAndPay() {
    const purchase: { pendingType: string | undefined } = { pendingType: this.state.selectType };
    this.latestPurchase = purchase;
    const elapsed = startStopwatch();
    const cancelTimeout = this.startTimeout(orderTimeout, () => (purchase.pendingType = undefined));
    const order = await this.gouMaiCiShu();
    // Don't open WeChat if the user has started another purchase meanwhile, or returns to the app much later.
    if (this.latestPurchase !== purchase || elapsed() > maxOrderAge) return;
    cancelTimeout();
    purchase.pendingType = undefined;
    if (order) await this.pay(order);
  }

  /** "Buy credits": prepares WeChat and creates the order. Resolves to `undefined` if that fails. */
  private async gouMaiCiShu(): Promise<Order | undefined> {
    try {
      await wechat.registerApp(settings.wechat.appId, settings.wechat.universalLink);
    } catch (error) {
      const message = errorMessage(error);
      if (this.isOpen) alert(`${t('GOUMAIINDEX注册微信时发生异常')}：`, message, [{ text: t('GOUMAIINDEX确定') }]);
      return undefined;
    }
    const isInstalled = await wechat.isWXAppInstalled().catch(() => undefined);
    if (!this.isOpen) return undefined;
    if (isInstalled === undefined) {
      this.toast(t('SC1000351'));
      return undefined;
    }
    if (isInstalled) return this.wxTongYiXiaDan();
    alert('', t('GOUMAIINDEX请安装微信'));
    return undefined;
  }

  /** "WeChat unified order": lets the back end create the order in WeChat. */
  private async wxTongYiXiaDan(): Promise<Order | undefined> {
    const { productBusinessId, sheBeiBusinessId: deviceBusinessId } = this.params;
    const values = { type: this.state.selectType, productBusinessId, deviceBusinessId };
    const answer: OrderResponse | undefined = await this.sendRequest(endpoints.order, values);
    // The user has selected another product meanwhile, so don't continue with this one.
    if (values.type !== this.state.selectType) return undefined;
    const isAccepted = answer?.msg === 'success';
    if (isAccepted && answer.data) return answer.data;
    this.showFailure(endpoints.order, answer && { errorMsg: isAccepted ? null : [asText(answer.msg)] });
    return undefined;
  }

  private async pay(order: Order) {
    try {
      const { errCode } = await wechat.pay({
        partnerId: order.partnerid,
        prepayId: order.prepayid,
        nonceStr: order.noncestr,
        timeStamp: order.timestamp,
        package: 'Sign=WXPay',
        sign: order.sign,
      });
      const isPaid = String(errCode) === '0';
      if (!isPaid || !this.isOpen) return;
      this.state.jiXuGouMai = true;
      this.toast(t('GOUMAIINDEX支付完成'), 5000);
    } catch (error) {
      if (this.isOpen) alert('', joinTexts(t('GOUMAIINDEX支付失败'), String(error)));
    }
  }
}
