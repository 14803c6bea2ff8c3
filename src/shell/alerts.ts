/** The app's alerts. `OverlayHost` shows one at a time, above everything else. */
import { observable, runInAction } from 'mobx';

export interface AlertButton {
  text: string;
  onPress?: () => void;
  /** Whether the button does something that can't be undone. */
  danger?: boolean;
}
/** The last button is always the one that confirms. */
type AlertButtons = [...no: AlertButton[], yes: AlertButton];
export interface Alert {
  id: number;
  title: string;
  message: string;
  buttons: AlertButtons;
}

/** The first alert is visible, and the others wait. */
export const alerts = observable.array<Alert>([], { deep: false });

let lastId = 0;

/** Without `buttons`, the alert has only an "OK" button. */
export function alert(title: string, message = '', buttons: AlertButtons = [{ text: 'OK' }]): void {
  runInAction(() => void alerts.push({ id: ++lastId, title, message, buttons }));
}

/** Closes the visible alert and runs the action of the tapped button. */
export function answerAlert(button?: AlertButton): void {
  runInAction(() => void alerts.shift());
  button?.onPress?.();
}
