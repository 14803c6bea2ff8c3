/** Asks for a device's new name. */
import { observer } from 'mobx-react-lite';

import { t } from '../../../shell/i18n';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { Field } from '../../../widgets/entry/Field';
import type { DeviceBinding } from './DeviceBinding';

/** Only the first one goes at each change: typed, none ever appears. */
const notInNames = /[(){}']/;

export const RenameDialog = observer(({ binding }: { binding: DeviceBinding }) => {
  const { state } = binding;
  return (
    <CustomModal
      visible={state.isShowUpdateName}
      title={t('SC1000188')}
      buttonAlone={t('SC1000139')}
      onConfirm={() => binding.xiuGaiNickName()}
      onOutside={() => (state.isShowUpdateName = false)}
    >
      <Field
        autoFocus
        selectTextOnFocus
        label={`${t('SC1000189')}:`}
        value={binding.offeredName}
        onChangeText={text => (state.updateNickName = text.replace(notInNames, ''))}
        returnKeyType="done"
        onSubmitEditing={() => void binding.xiuGaiNickName()}
      />
    </CustomModal>
  );
});
