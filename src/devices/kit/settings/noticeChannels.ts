/**
 * The four channels through which the back end sends alarm notices. The requests of the back end use different numbers
 * for them.
 */
import type { RouteName } from '../../../navigation/routes';
import type { Endpoint } from '../../../shell/backEnd/rest';
import type { TextKey } from '../../../shell/i18n';
import type { IconName } from '../../../widgets/Icon';

/** "1" to "4" stand for the receivers of a channel, "11" to "14" for the notice items that it sends. */
type ReceiverPropertyType = '1' | '2' | '3' | '4' | '11' | '12' | '13' | '14';

/** Loads the receivers or the notice items of a channel. The response is the list itself. */
export const queryPropertiesList: Endpoint = {
  path: '/api/userDevice/queryPropertiesList',
  query: ['deviceBusinessId', 'type'],
};

export interface NoticeChannel {
  receiversType: ReceiverPropertyType;
  noticeItemsType: ReceiverPropertyType;
  switchType: '1' | '2' | '3' | '4';
  /** The field in the device's info that says whether the channel is on (1). */
  flag: 'phoneNotice' | 'smsNotice' | 'emailNotice' | 'wechatNotice';
  /** The type of credits that the channel uses. */
  businessType: number;
  /** The screen where these credits can be bought. */
  purchaseRoute: RouteName;
  icon: IconName;
  /**
   * The channel's name on a settings page, above its list of receivers, beside its credits, and above its notice items.
   */
  texts: { settingsRow: TextKey; receiversTitle: TextKey; creditsLabel: TextKey; noticeItemsColumn: TextKey };
}

export const noticeChannels = {
  phone: {
    receiversType: '1',
    noticeItemsType: '11',
    switchType: '2',
    flag: 'phoneNotice',
    businessType: 3,
    purchaseRoute: 'SheBeiCaoZuoGouMaiPhoneAlarmScreen',
    icon: 'call',
    texts: {
      settingsRow: '语音电话通知',
      receiversTitle: 'GOUMAIINDEX语音通知电话号码',
      creditsLabel: 'GOUMAIINDEX语音电话',
      noticeItemsColumn: '语音电话',
    },
  },
  sms: {
    receiversType: '2',
    noticeItemsType: '12',
    switchType: '3',
    flag: 'smsNotice',
    businessType: 4,
    purchaseRoute: 'SheBeiCaoZuoGouMaiSmsAlarmScreen',
    icon: 'message',
    texts: {
      settingsRow: '短信通知',
      receiversTitle: 'GOUMAIINDEX短信通知号码',
      creditsLabel: 'GOUMAIINDEX短信',
      noticeItemsColumn: '短信',
    },
  },
  email: {
    receiversType: '3',
    noticeItemsType: '13',
    switchType: '4',
    flag: 'emailNotice',
    businessType: 5,
    purchaseRoute: 'SheBeiCaoZuoGouMaiEmailAlarmScreen',
    icon: 'email',
    texts: {
      settingsRow: '邮件通知',
      receiversTitle: 'GOUMAIINDEX邮件通知邮箱',
      creditsLabel: 'GOUMAIINDEX邮件',
      noticeItemsColumn: '邮件',
    },
  },
  wechat: {
    receiversType: '4',
    noticeItemsType: '14',
    switchType: '1',
    flag: 'wechatNotice',
    businessType: 6,
    purchaseRoute: 'SheBeiCaoZuoGouMaiWechatAlarmScreen',
    icon: 'wechat',
    texts: {
      settingsRow: '微信通知',
      receiversTitle: 'GOUMAIINDEX微信接收账号',
      creditsLabel: 'GOUMAIINDEX微信',
      noticeItemsColumn: '微信',
    },
  },
} satisfies Record<string, NoticeChannel>;

const { phone, sms, email, wechat } = noticeChannels;

/** In the order of the rows on a settings page, from top to bottom. */
export const channelsInRowOrder: readonly NoticeChannel[] = [wechat, phone, sms, email];
/** In the order of the columns in the table of notice items, from left to right. */
export const channelsInColumnOrder: readonly NoticeChannel[] = [phone, sms, wechat, email];

/** Finds the channel for the `type` parameter of the receivers' screen. */
export const findChannelByReceiversType = (type: unknown): NoticeChannel | undefined =>
  channelsInRowOrder.find(({ receiversType }) => receiversType === String(type));
