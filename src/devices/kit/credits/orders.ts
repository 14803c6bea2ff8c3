/** All that the account has ordered, whatever for. */
import type { Screen } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { globals } from '../../../shell/globals';
import { maybeNumber, recordsOf, text } from '../../../shell/backEnd/records';
import type { Endpoint } from '../../../shell/backEnd/rest';
import { GrowingList } from '../lists/GrowingList';
import { shifted } from '../readings/decimals';

interface WxpayUniOrder {
  creatTimeStemp?: number;
  businessDesc: string;
  /** In fen. */
  amount?: number;
  state?: number;
}

export interface Order {
  time: string;
  product: string;
  amount: string;
  paid: boolean;
}

const searchWxpayUniOrders: Endpoint = { path: '/api/wxPay/searchWxpayUniOrders', query: ['currentPage', 'pageSize'] };
const fields = { creatTimeStemp: maybeNumber, businessDesc: text, amount: maybeNumber, state: maybeNumber };

export const orderList = (screen: Screen) =>
  new GrowingList<Order>(screen, async (currentPage, pageSize) => {
    const answer = await screen.askToRead<{ records?: unknown } | null>(searchWxpayUniOrders, {
      currentPage,
      pageSize,
    });
    const records = answer?.result?.records;
    return Array.isArray(records) ? recordsOf<WxpayUniOrder>(records, fields).map(orderOf) : undefined;
  });

const orderOf = ({ creatTimeStemp, businessDesc, amount, state }: WxpayUniOrder): Order => ({
  time: creatTimeStemp === undefined ? '' : DateUtils.formatDate(new Date(creatTimeStemp)),
  product: productOf(businessDesc),
  amount: `￥${shifted(amount, 2) ?? '--'}`,
  paid: state === 1,
});

/** Both languages stand in one text: as a JSON record, whose members may hold brackets too, or as "Chinese(English)". */
function productOf(businessDesc: string): string {
  const language = globals.curYuYan;
  try {
    const both: unknown = JSON.parse(businessDesc);
    if (typeof both === 'object' && both && ('zh' in both || 'en' in both))
      return text((both as Record<string, unknown>)[language]);
  } catch {
    // The other form.
  }
  const [, zh = businessDesc, en = businessDesc] = /^([^(]*)\(([^()]*)/.exec(businessDesc) ?? [];
  return { zh, en }[language];
}
