/** Who has how many credits for which product, and the orders that bought them. */
import { randomUUID } from 'node:crypto';

import type { Account } from '../store.mts';
import type { Offer } from './catalogue.mts';

interface Balance {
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
  /** What the app hands on to WeChat. */
  payment: { partnerid: string; prepayid: string; noncestr: string; timestamp: string; sign: string };
}

const randomId = () => randomUUID().replaceAll('-', '');

export class Ledger {
  readonly #balances: Balance[] = [];
  /** Newest first. */
  readonly orders: Order[] = [];

  /** Without a product: the sum over all of them. */
  getBalance(account: Account, kind: number, product?: string) {
    return this.#balances
      .filter(b => b.account === account && b.kind === kind && (product === undefined || b.product === product))
      .reduce((sum, { count }) => sum + count, 0);
  }

  /** A balance can fall below 0. */
  addCredits(account: Account, kind: number, product: string, count: number) {
    this.#balances.push({ account, kind, product, count });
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
