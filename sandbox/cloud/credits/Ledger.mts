/** The credits that each account has for each product, and the orders for credits. */
import { randomUUID } from 'node:crypto';

import type { Account } from '../store.mts';
import type { Offer } from './catalogue.mts';

interface CreditChange {
  account: Account;
  /** The id of the product for which the credits can be used. */
  product: string;
  /** One of `creditTypes`. */
  kind: number;
  /** Negative for used credits. */
  count: number;
}

export interface Order {
  account: Account;
  product: string;
  offer: Offer;
  /** When the user placed the order, in epoch milliseconds. */
  placedAt: number;
  isPaid: boolean;
  /** The data with which the app starts the payment in WeChat. */
  payment: { partnerid: string; prepayid: string; noncestr: string; timestamp: string; sign: string };
}

const createRandomId = () => randomUUID().replaceAll('-', '');

export class Ledger {
  readonly #changes: CreditChange[] = [];
  /** Newest first. */
  readonly orders: Order[] = [];

  /** Returns the number of credits of this kind for a product. Without `product`, returns the sum for all products. */
  getBalance(account: Account, kind: number, product?: string) {
    return this.#changes
      .filter(c => c.account === account && c.kind === kind && (product === undefined || c.product === product))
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
      prepayid: `wx${createRandomId()}`,
      noncestr: createRandomId(),
      timestamp,
      sign: createRandomId(),
    };
    const order: Order = { account, product, offer, placedAt, isPaid: false, payment };
    this.orders.unshift(order);
    return order;
  }
}
