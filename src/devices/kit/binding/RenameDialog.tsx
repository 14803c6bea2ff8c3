/** Dialogs that ask for the new name of a device or of one of its channels. */
import { observer } from 'mobx-react-lite';

import { t } from '../../../shell/i18n';
import { Field } from '../../../widgets/entry/Field';
import { CustomModal, type CustomModalProps } from '../../../widgets/overlay/dialogs';
import type { DeviceBinding } from './DeviceBinding';

interface NameDialogProps extends Pick<CustomModalProps, 'visible' | 'title' | 'onConfirm' | 'onClose'> {
  label?: string;
  name: string;
  onChange: (name: string) => void;
}

export const NameDialog = ({ label = t('SC1000341'), name, onChange, ...dialog }: NameDialogProps) => (
  <CustomModal title={t('SC1000340')} buttonAlone={t('SC1000320')} {...dialog}>
    <Field
      autoFocus
      selectTextOnFocus
      label={`${label}:`}
      value={name}
      onChangeText={onChange}
      returnKeyType="done"
      onSubmitEditing={() => void dialog.onConfirm?.()}
    />
  </CustomModal>
);

/**
 * Characters that the user can't type in a device's name. Only the first one is removed after each change, so pasted
 * text can still contain some.
 */
const forbiddenCharacters = /[(){}']/;

/** Asks for a new name of the device. With `inSettings`, for settings pages, the name may contain any character. */
export const RenameDialog = observer(({ binding, inSettings }: { binding: DeviceBinding; inSettings?: true }) => {
  const changeName = (typedName: string) => {
    binding.state.updateNickName = inSettings ? typedName : typedName.replace(forbiddenCharacters, '');
  };
  return (
    <NameDialog
      visible={binding.state.isShowUpdateName}
      title={t(inSettings ? 'SC1000340' : 'SC1000188')}
      label={t(inSettings ? 'SC1000341' : 'SC1000189')}
      name={binding.editedName}
      onChange={changeName}
      onConfirm={() => binding.xiuGaiNickName()}
      onClose={() => (binding.state.isShowUpdateName = false)}
    />
  );
});
