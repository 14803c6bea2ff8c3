/** The route parameters of the speaker screens, and the alert for a speaker that can't be reached. */
import type { Screen } from '../../navigation/Screen';
import { alert } from '../../shell/alerts';
import { t } from '../../shell/i18n';

export interface SpeakerParams {
  /** "MAC to connect to": the speaker's Bluetooth ID. */
  lianJieMAC: string;
  /** The name that the speaker advertises. */
  deviceName: string | null;
}

/** Says that the app can't connect to the speaker. The button of the alert closes the screen. */
export function alertUnreachable(screen: Screen): void {
  const closeScreen = () => {
    if (screen.isOpen) screen.navigation.close();
  };
  alert(t('SC1000268'), t('LANYA连接失败'), [{ text: t('SC1000269'), onPress: closeScreen }]);
}
