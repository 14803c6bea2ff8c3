/** For an order that shows nothing until its device reports: without a connection the tap would do nothing at all. */
import { stopwatch } from '../../../platform/waiting';
import { alert, alerts } from '../../../shell/alerts';
import { t } from '../../../shell/i18n';
import { ifLost } from '../../../shell/links/early';

/** Several orders that were lost together are told of once. */
export function sayLost(): void {
  const message = t('发送命令失败请检查网络连接');
  if (alerts.every(told => told.message !== message)) alert(t('错误'), message);
}

/** In ms. Whoever was away since then sees how things stand; and what was lost may only have been the broker's receipt. */
const isNews = 20_000;

export function sayIfLost(send: () => void): void {
  const age = stopwatch();
  ifLost(() => age() < isNews && sayLost(), send);
}
