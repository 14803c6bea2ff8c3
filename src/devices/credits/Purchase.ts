/** Sells credits of one kind for a device's product, paid in WeChat. */
import { type ScreenNavigation, Screen, observableState } from '../../navigation/Screen';
import { wechat } from '../../platform/partners/wechat';
import { stopwatch } from '../../platform/timers';
import { alert } from '../../shell/alerts';
import { errorMessage } from '../../shell/errors';
import { emit } from '../../shell/events';
import { joinTexts, t, type TextKey } from '../../shell/i18n';
import { asOptionalNumber, parseRecords, asText } from '../../shell/backEnd/records';
import type { Endpoint } from '../../shell/backEnd/rest';
import { settings } from '../../shell/settings';
import { type CreditParams, logCreditsType } from '../kit/credits/counts';
import { readList } from '../kit/lists/readList';
import { noticeChannels } from '../kit/settings/noticeChannels';

export interface CreditKind {
  businessType: number;
  /** The product that counts as chosen until the user chooses. */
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
  quantity: string;
  /** Chinese, "|", English. */
  unit: string;
  /** In months. */
  validTime: string;
  /** In fen. */
  price: number | undefined;
}
const productFields = { type: asText, quantity: asText, unit: asText, validTime: asText, price: asOptionalNumber };

const endpoints = {
  products: { path: '/api/serviceProduct/getServiceProductByProductId', query: ['businessType', 'productBusinessId'] },
  order: { path: '/api/wxPay/unifiedOrder', method: 'GET', query: ['type', 'productBusinessId', 'deviceBusinessId'] },
} satisfies Record<string, Endpoint>;

/** For WeChat alone: handed on as it came. */
type Order = Record<'partnerid' | 'prepayid' | 'noncestr' | 'timestamp' | 'sign', string>;
interface UnifiedOrder {
  msg?: unknown;
  data?: Order | null;
}

/** An order without an answer counts as lost after so many ms. */
const orderTimeout = 10_000;
/** In ms: after that nobody expects WeChat to open by itself any more. */
const maxOrderAge = 60_000;

export class Purchase extends Screen<CreditParams> {
  readonly state = observableState({
    selectType: '',
    /** How it is paid. */
    zhiFuFangShi: 'wechat' as 'wechat' | 'other',
    /** A payment is done: the next tap only makes the button ready again. */
    jiXuGouMai: false,
    /** Nothing until the back end has told it. */
    services: undefined as ServiceProduct[] | undefined,
    isLost: false,
  });

  /** While it is on its way to WeChat, a further tap for the same product means the same purchase. */
  private latestPurchase?: { selectType?: string };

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

  getServiceProductByProductBusinessId() {
    const values = { ...this.params, businessType: this.kind.businessType };
    return readList(this, this.state, endpoints.products, values, result => {
      this.state.services = parseRecords<ServiceProduct>(result, productFields);
    });
  }

  /** Every tap starts a whole purchase, but for the second one of a slip. */
  async submit() {
    const { state } = this;
    const { services } = state;
    if (this.latestPurchase?.selectType === state.selectType) return;
    if (state.jiXuGouMai) state.jiXuGouMai = false;
    // Nobody buys what they have not seen; where there is no list the initial type is meant.
    else if (!services || (services.length && !services.some(({ type }) => type === state.selectType)))
      this.toast(t('GOUMAIINDEX未选择'));
    else await this.purchase();
  }

  private async purchase() {
    const purchase: typeof this.latestPurchase = (this.latestPurchase = { selectType: this.state.selectType });
    const elapsed = stopwatch();
    const stopWaiting = this.timeout(orderTimeout, () => delete purchase.selectType);
    const order = await this.gouMaiCiShu();
    // One that counted as lost is not paid besides the next, nor when the phone is taken up again in the morning.
    if (this.latestPurchase !== purchase || elapsed() > maxOrderAge) return;
    stopWaiting();
    delete purchase.selectType;
    if (order) await this.pay(order);
  }

  private async gouMaiCiShu(): Promise<Order | undefined> {
    try {
      await wechat.registerApp(settings.wechat.appId, settings.wechat.universalLink);
    } catch (error) {
      const message = errorMessage(error);
      if (this.isOpen) alert(`${t('GOUMAIINDEX注册微信时发生异常')}：`, message, [{ text: t('GOUMAIINDEX确定') }]);
      return undefined;
    }
    const isInstalled = await wechat.isWXAppInstalled().catch(() => undefined);
    if (isInstalled === undefined || !this.isOpen) return undefined;
    if (isInstalled) return this.wxTongYiXiaDan();
    return void alert('', t('GOUMAIINDEX请安装微信'));
  }

  private async wxTongYiXiaDan(): Promise<Order | undefined> {
    const { productBusinessId, sheBeiBusinessId: deviceBusinessId } = this.params;
    const values = { type: this.state.selectType, productBusinessId, deviceBusinessId };
    const answer: UnifiedOrder | undefined = await this.sendRequest(endpoints.order, values);
    // Nobody pays for another product than the one that is marked.
    if (values.type !== this.state.selectType) return undefined;
    if (answer?.msg === 'success') return answer.data ?? undefined;
    return void this.toast(asText(answer?.msg));
  }

  private async pay({
    partnerid: partnerId,
    prepayid: prepayId,
    noncestr: nonceStr,
    timestamp: timeStamp,
    sign,
  }: Order) {
    try {
      const { errCode } = await wechat.pay({ partnerId, prepayId, nonceStr, timeStamp, package: 'Sign=WXPay', sign });
      if (String(errCode) !== '0' || !this.isOpen) return;
      this.state.jiXuGouMai = true;
      this.toast(t('GOUMAIINDEX支付完成'), 5000);
    } catch (error) {
      if (this.isOpen) alert('', joinTexts(t('GOUMAIINDEX支付失败'), String(error)));
    }
  }
}
