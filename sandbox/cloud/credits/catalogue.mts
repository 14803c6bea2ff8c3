/** The kinds of credits, and the offers for each kind. Users buy credits to pay for log uploads and alarm notices. */

/** The code of each kind of credits. Requests contain this code as `businessType` or `type`. */
export const creditTypes = { logs: 1, voice: 3, sms: 4, email: 5, wechat: 6 };

export interface Offer {
  /** The id of the offer. It is unique among the offers of all kinds. */
  type: number;
  /** One of `creditTypes`. */
  kind: number;
  quantity: number;
  /** In Chinese and English, separated by "|". */
  unit: string;
  /** The time after which the credits expire, in months. */
  validTime: number;
  /** The price for the whole quantity, in fen. A yuan has 100 fen. */
  price: number;
  /** The description in the list of orders. */
  businessDesc: string;
}

type OfferGroup = [kind: number, firstType: number, zh: string, en: string, sizes: [quantity: number, price: number][]];

// prettier-ignore
const offerGroups: OfferGroup[] = [
  [creditTypes.logs, 1, '日志上传', 'Log uploads', [[10_000, 100], [120_000, 990], [300_000, 1990], [1_000_000, 5000]]],
  [creditTypes.voice, 11, '语音电话通知', 'Voice calls', [[20, 500], [50, 1000], [200, 3600]]],
  [creditTypes.sms, 21, '短信通知', 'SMS notices', [[50, 500], [120, 1000], [500, 3600]]],
  [creditTypes.email, 31, '邮件通知', 'E-mail notices', [[200, 100], [1000, 390], [5000, 1500]]],
  [creditTypes.wechat, 41, '微信通知', 'WeChat notices', [[200, 100], [1000, 390], [5000, 1500]]],
];

export const catalogue: Offer[] = offerGroups.flatMap(([kind, firstType, zh, en, sizes]) => {
  const isForLogs = kind === creditTypes.logs;
  return sizes.map(([quantity, price], i) => ({
    type: firstType + i,
    kind,
    quantity,
    unit: isForLogs ? '条|logs' : '次|times',
    validTime: i === 0 ? 6 : 12,
    price,
    // The back end uses an older format for log credits: plain text instead of JSON.
    businessDesc: isForLogs
      ? `${zh}${quantity}条(${en} ${quantity})`
      : JSON.stringify({ zh: `${zh}${quantity}次`, en: `${en} (${quantity})` }),
  }));
});
