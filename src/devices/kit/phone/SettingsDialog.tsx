/** Says what the phone does not allow yet, and offers its settings. */
import { observer } from 'mobx-react-lite';

import { t } from '../../../shell/i18n';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import type { SettingsQuestion } from './SettingsQuestion';

export const SettingsDialog = observer(({ question }: { question: SettingsQuestion }) => (
  <CustomModal
    visible={question.state.requestLocationVissable}
    title={t('提示信息')}
    button1={t('取消')}
    button2={t('去设置')}
    onCancel={() => question.answer(false)}
    onConfirm={() => question.answer(true)}
  >
    {question.state.scanTiShi}
  </CustomModal>
));
