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
  placed: number;
  paid: boolean;
  /** What the app hands on to WeChat. */
  payment: { partnerid: string; prepayid: string; noncestr: string; timestamp: string; sign: string };
}

const word = () => randomUUID().replaceAll('-', '');

export class Ledger {
  readonly #balances: Balance[] = [];
  /** Newest first. */
  readonly orders: Order[] = [];

  /** Without a product: the sum over all of them. */
  count(account: Account, kind: number, product?: string) {
    return this.#balances
      .filter(b => b.account === account && b.kind === kind && (product === undefined || b.product === product))
      .reduce((sum, { count }) => sum + count, 0);
  }

  /** A balance can fall below 0. */
  add(account: Account, kind: number, product: string, count: number) {
    this.#balances.push({ account, kind, product, count });
  }

  order(account: Account, product: string, offer: Offer, placed = Date.now()) {
    const timestamp = String(Math.floor(placed / 1000));
    const payment = { partnerid: '1900000001', prepayid: `wx${word()}`, noncestr: word(), timestamp, sign: word() };
    const order: Order = { account, product, offer, placed, paid: false, payment };
    this.orders.unshift(order);
    return order;
  }
}
