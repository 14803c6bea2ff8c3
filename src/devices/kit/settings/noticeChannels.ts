/** The four channels over which the back end tells of a device's alarms. Each request numbers them in its own way. */
import type { RouteName } from '../../../navigation/routes';
import type { TextKey } from '../../../shell/i18n';
import type { PictureName } from '../../../widgets/Picture';

/** Of a device's properties: "1" to "4" are a channel's receivers, "11" to "14" the notice items that it sends. */
type ReceiverPropertyType = '1' | '2' | '3' | '4' | '11' | '12' | '13' | '14';
export type NoticeSwitchType = '1' | '2' | '3' | '4';

export interface NoticeChannel {
  receivers: ReceiverPropertyType;
  items: ReceiverPropertyType;
  switchType: NoticeSwitchType;
  /** In the device's info; 1 is on. */
  flag: 'phoneNotice' | 'smsNotice' | 'emailNotice' | 'wechatNotice';
  /** The kind of its credits, and where they are bought. */
  businessType: number;
  purchase: RouteName;
  picture: PictureName;
  /** What it is called: on a settings page, above its receivers, beside its credits, above its notice items. */
  texts: { row: TextKey; long: TextKey; short: TextKey; column: TextKey };
}

export const noticeChannels = {
  phone: {
    receivers: '1',
    items: '11',
    switchType: '2',
    flag: 'phoneNotice',
    businessType: 3,
    purchase: 'SheBeiCaoZuoGouMaiPhoneAlarmScreen',
    picture: 'call',
    texts: {
      row: '语音电话通知',
      long: 'GOUMAIINDEX语音通知电话号码',
      short: 'GOUMAIINDEX语音电话',
      column: '语音电话',
    },
  },
  sms: {
    receivers: '2',
    items: '12',
    switchType: '3',
    flag: 'smsNotice',
    businessType: 4,
    purchase: 'SheBeiCaoZuoGouMaiSmsAlarmScreen',
    picture: 'message',
    texts: { row: '短信通知', long: 'GOUMAIINDEX短信通知号码', short: 'GOUMAIINDEX短信', column: '短信' },
  },
  email: {
    receivers: '3',
    items: '13',
    switchType: '4',
    flag: 'emailNotice',
    businessType: 5,
    purchase: 'SheBeiCaoZuoGouMaiEmailAlarmScreen',
    picture: 'email',
    texts: { row: '邮件通知', long: 'GOUMAIINDEX邮件通知邮箱', short: 'GOUMAIINDEX邮件', column: '邮件' },
  },
  wechat: {
    receivers: '4',
    items: '14',
    switchType: '1',
    flag: 'wechatNotice',
    businessType: 6,
    purchase: 'SheBeiCaoZuoGouMaiWechatAlarmScreen',
    picture: 'wechat',
    texts: { row: '微信通知', long: 'GOUMAIINDEX微信接收账号', short: 'GOUMAIINDEX微信', column: '微信' },
  },
} satisfies Record<string, NoticeChannel>;

const { phone, sms, email, wechat } = noticeChannels;

/** From top to bottom on a settings page. */
export const channelRows: readonly NoticeChannel[] = [wechat, phone, sms, email];
/** From left to right above the notice items. */
export const channelColumns: readonly NoticeChannel[] = [phone, sms, wechat, email];

/** The channel that the receivers' screen was opened for. */
export const channelOfReceivers = (type: unknown): NoticeChannel | undefined =>
  channelRows.find(({ receivers }) => receivers === String(type));
