/**
 * Alerts about lost commands. Use them for commands that change nothing on the screen until the device reports. Without
 * an alert, it would look as if the tap had done nothing.
 */
import { startStopwatch } from '../../../platform/timers';
import { alert, alerts } from '../../../shell/alerts';
import { t } from '../../../shell/i18n';
import { rollBackIfLost } from '../../../shell/links/optimisticUpdates';

/** Shows only one alert if several commands are lost together. */
export function showCommandLostAlert(): void {
  const message = t('发送命令失败请检查网络连接');
  if (alerts.every(shown => shown.message !== message)) alert(t('错误'), message);
}

/**
 * There is no alert if a command was sent longer ago than this, in ms. The app was in the background meanwhile, and now
 * shows the device's present state. The command may also have arrived, and only the broker's acknowledgement was lost.
 */
const maxAlertAge = 20_000;

/** Runs `send`, and shows an alert if a command that it sends is lost. */
export function alertIfLost(send: () => void): void {
  const timeSinceSending = startStopwatch();
  const onLost = () => {
    if (timeSinceSending() < maxAlertAge) showCommandLostAlert();
  };
  rollBackIfLost({ send, onLost });
}
