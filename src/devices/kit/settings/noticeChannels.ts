/** The four channels over which the back end tells of a device's alarms. Each request numbers them in its own way. */
import type { RouteName } from '../../../navigation/routes';
import type { TextKey } from '../../../shell/i18n';
import type { IconName } from '../../../widgets/Icon';

/** Of a device's properties: "1" to "4" are a channel's receivers, "11" to "14" the notice items that it sends. */
type ReceiverPropertyType = '1' | '2' | '3' | '4' | '11' | '12' | '13' | '14';
export type NoticeSwitchType = '1' | '2' | '3' | '4';

export interface NoticeChannel {
  receiversType: ReceiverPropertyType;
  noticeItemsType: ReceiverPropertyType;
  switchType: NoticeSwitchType;
  /** In the device's info; 1 is on. */
  flag: 'phoneNotice' | 'smsNotice' | 'emailNotice' | 'wechatNotice';
  /** The kind of its credits, and where they are bought. */
  businessType: number;
  purchaseRoute: RouteName;
  icon: IconName;
  /** What it is called: on a settings page, above its receivers, beside its credits, above its notice items. */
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

/** From top to bottom on a settings page. */
export const channelRows: readonly NoticeChannel[] = [wechat, phone, sms, email];
/** From left to right above the notice items. */
export const channelColumns: readonly NoticeChannel[] = [phone, sms, wechat, email];

/** The channel that the receivers' screen was opened for. */
export const findChannelByReceivers = (type: unknown): NoticeChannel | undefined =>
  channelRows.find(({ receiversType }) => receiversType === String(type));
