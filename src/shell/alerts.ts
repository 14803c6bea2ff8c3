/** System alerts, wherever they come from: one after the other, drawn above everything by the overlay host. */
import { observable, runInAction } from 'mobx';

export interface AlertButton {
  text: string;
  onPress?: () => void;
  tone?: 'quiet' | 'danger';
}
export interface Alert {
  id: number;
  title: string;
  message: string;
  buttons: AlertButton[];
}

/** The first one is on the screen. */
export const alerts = observable.array<Alert>([], { deep: false });

let lastId = 0;

/** Without buttons there is one that only closes. */
export function alert(title: string, message = '', buttons: AlertButton[] = [{ text: 'OK' }]): void {
  runInAction(() => void alerts.push({ id: ++lastId, title, message, buttons }));
}

export function answerAlert(button?: AlertButton): void {
  runInAction(() => void alerts.shift());
  button?.onPress?.();
}
