/** For an order that shows nothing until its device reports: without a connection the tap would do nothing at all. */
import { stopwatch } from '../../../platform/timers';
import { alert, alerts } from '../../../shell/alerts';
import { t } from '../../../shell/i18n';
import { rollBackIfLost } from '../../../shell/links/optimistic';

/** Several orders that were lost together are told of once. */
export function alertCommandLost(): void {
  const message = t('发送命令失败请检查网络连接');
  if (alerts.every(shown => shown.message !== message)) alert(t('错误'), message);
}

/** In ms. Whoever was away since then sees how things stand; and what was lost may only have been the broker's receipt. */
const maxAlertAge = 20_000;

export function alertIfLost(send: () => void): void {
  const age = stopwatch();
  rollBackIfLost(() => age() < maxAlertAge && alertCommandLost(), send);
}
