/** Asks for confirmation before a command that must not be sent by an accidental tap. */
import type { Screen } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { t } from '../../../shell/i18n';

/** The alert stays open when its screen closes. Confirming it then does nothing. */
export function askToConfirm(screen: Screen, question: string, onConfirm: () => void): void {
  const confirm = () => {
    if (screen.isOpen) onConfirm();
  };
  alert(t('DIANYUAN提示'), question, [{ text: t('DIANYUAN取消') }, { text: t('DIANYUAN确定'), onPress: confirm }]);
}
