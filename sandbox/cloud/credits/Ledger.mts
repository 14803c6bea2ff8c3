/** The credits that each account has for each product, and the orders for credits. */
import { randomUUID } from 'node:crypto';

import type { Account } from '../store.mts';
import type { Offer } from './catalogue.mts';

interface CreditChange {
  account: Account;
  product: string;
  kind: number;
  count: number;
}

export interface Order {
  account: Account;
  product: string;
  offer: Offer;
  /** Epoch milliseconds. */
  placedAt: number;
  isPaid: boolean;
  /** The data that the app passes on to WeChat for the payment. */
  payment: { partnerid: string; prepayid: string; noncestr: string; timestamp: string; sign: string };
}

const randomId = () => randomUUID().replaceAll('-', '');

export class Ledger {
  readonly #changes: CreditChange[] = [];
  /** Newest first. */
  readonly orders: Order[] = [];

  /** Returns the sum over all products if `product` is missing. */
  getBalance(account: Account, kind: number, product?: string) {
    return this.#changes
      .filter(b => b.account === account && b.kind === kind && (product === undefined || b.product === product))
      .reduce((sum, { count }) => sum + count, 0);
  }

  /** A negative `count` removes credits. The balance may become negative. */
  addCredits(account: Account, kind: number, product: string, count: number) {
    this.#changes.push({ account, kind, product, count });
  }

  placeOrder(account: Account, product: string, offer: Offer, placedAt = Date.now()) {
    const timestamp = String(Math.floor(placedAt / 1000));
    const payment = {
      partnerid: '1900000001',
      prepayid: `wx${randomId()}`,
      noncestr: randomId(),
      timestamp,
      sign: randomId(),
    };
    const order: Order = { account, product, offer, placedAt, isPaid: false, payment };
    this.orders.unshift(order);
    return order;
  }
}
