/** The dialog of a `PhoneSettingsPrompt`. */
import { observer } from 'mobx-react-lite';

import { t } from '../../../shell/i18n';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import type { PhoneSettingsPrompt } from './PhoneSettingsPrompt';

export const PhoneSettingsDialog = observer(({ prompt }: { prompt: PhoneSettingsPrompt }) => (
  <CustomModal
    visible={prompt.state.requestLocationVissable}
    title={t('提示信息')}
    button1={t('取消')}
    button2={t('去设置')}
    onCancel={() => prompt.handleAnswer(false)}
    onConfirm={() => prompt.handleAnswer(true)}
  >
    {prompt.state.scanTiShi}
  </CustomModal>
));
