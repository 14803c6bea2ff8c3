/** System alerts, wherever they come from: one after the other, drawn above everything by the overlay host. */
import { observable, runInAction } from 'mobx';

export interface AlertButton {
  text: string;
  onPress?: () => void;
  /** What it does can't be undone. */
  danger?: boolean;
}
/** "Yes" comes last: so it stands in every question of the app. */
type AlertButtons = [...no: AlertButton[], yes: AlertButton];
export interface Alert {
  id: number;
  title: string;
  message: string;
  buttons: AlertButtons;
}

/** The first one is on the screen. */
export const alerts = observable.array<Alert>([], { deep: false });

let lastId = 0;

/** Without buttons there is one that only closes. */
export function alert(title: string, message = '', buttons: AlertButtons = [{ text: 'OK' }]): void {
  runInAction(() => void alerts.push({ id: ++lastId, title, message, buttons }));
}

export function answerAlert(button?: AlertButton): void {
  runInAction(() => void alerts.shift());
  button?.onPress?.();
}
