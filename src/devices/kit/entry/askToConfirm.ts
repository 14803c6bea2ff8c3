/** The question before a command that should not go out by a slip of the finger. */
import type { Screen } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { t } from '../../../shell/i18n';

/** An alert outlives its screen; its "Ok" then does nothing. */
export function askToConfirm(screen: Screen, question: string, onConfirm: () => void): void {
  alert(t('DIANYUAN提示'), question, [
    { text: t('DIANYUAN取消') },
    { text: t('DIANYUAN确定'), onPress: () => screen.isOpen && onConfirm() },
  ]);
}
