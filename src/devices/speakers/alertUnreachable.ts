/** What opens a speaker's screen, and what is said when the speaker can't be reached. */
import type { Screen } from '../../navigation/Screen';
import { alert } from '../../shell/alerts';
import { t } from '../../shell/i18n';

export interface SpeakerParams {
  /** The id that Bluetooth knows the speaker by. */
  lianJieMAC: string;
  /** Its advertised name. */
  deviceName: string | null;
}

export function alertUnreachable(screen: Screen): void {
  alert(t('SC1000268'), t('LANYA连接失败'), [
    { text: t('SC1000269'), onPress: () => screen.isOpen && screen.navigation.close() },
  ]);
}
