/** The list of all orders of the account. */
import type { Screen } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { globals } from '../../../shell/globals';
import { asOptionalNumber, parseRecords, asText } from '../../../shell/backEnd/records';
import type { Endpoint } from '../../../shell/backEnd/rest';
import { PagedList } from '../lists/PagedList';
import { shiftDecimalPoint } from '../readings/decimals';

/** An order as the back end sends it. */
interface WxpayUniOrder {
  /** When the order was created, in ms. */
  creatTimeStemp?: number;
  /** Contains the name of the product. See `parseProductName`. */
  businessDesc: string;
  /** The price of the order, in fen (0.01 yuan). */
  amount?: number;
  /** 1 when the order is paid. */
  state?: number;
}

export interface Order {
  time: string;
  product: string;
  amount: string;
  isPaid: boolean;
}

const searchWxpayUniOrders: Endpoint = { path: '/api/wxPay/searchWxpayUniOrders', query: ['currentPage', 'pageSize'] };
const orderFields = {
  creatTimeStemp: asOptionalNumber,
  businessDesc: asText,
  amount: asOptionalNumber,
  state: asOptionalNumber,
};

export const createOrderList = (screen: Screen) =>
  new PagedList<Order>(screen, async (currentPage, pageSize) => {
    const answer = await screen.loadWithRetries<{ records?: unknown } | null>(searchWxpayUniOrders, {
      currentPage,
      pageSize,
    });
    const records = answer?.result?.records;
    return Array.isArray(records) ? parseRecords<WxpayUniOrder>(records, orderFields).map(parseOrder) : undefined;
  });

const parseOrder = ({ creatTimeStemp, businessDesc, amount, state }: WxpayUniOrder): Order => ({
  time: creatTimeStemp === undefined ? '' : DateUtils.formatDate(new Date(creatTimeStemp)),
  product: parseProductName(businessDesc),
  amount: `￥${shiftDecimalPoint(amount, 2) ?? '--'}`,
  isPaid: state === 1,
});

/**
 * The description contains the name in both languages, either as JSON with the members `zh` and `en`, or as
 * "Chinese(English)".
 */
function parseProductName(businessDesc: string): string {
  const language = globals.curYuYan;
  try {
    const names: unknown = JSON.parse(businessDesc);
    if (typeof names === 'object' && names && ('zh' in names || 'en' in names))
      return asText((names as Record<string, unknown>)[language]);
  } catch {
    // Not JSON, so it has the other form.
  }
  const match = /^([^(]*)\(([^()]*)/.exec(businessDesc);
  if (!match) return businessDesc;
  const [, chineseName = '', englishName = ''] = match;
  return language === 'zh' ? chineseName : englishName;
}
