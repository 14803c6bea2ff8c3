/** Asks for the new name of a device or of one of its channels. */
import { observer } from 'mobx-react-lite';

import { t } from '../../../shell/i18n';
import { Field } from '../../../widgets/entry/Field';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import type { DeviceBinding } from './DeviceBinding';

interface NameDialogProps {
  visible: boolean;
  title?: string;
  label?: string;
  name: string;
  onChange: (name: string) => void;
  onConfirm: () => unknown;
  onClose: () => void;
}

export const NameDialog = ({
  visible,
  title = t('SC1000340'),
  label = t('SC1000341'),
  name,
  onChange,
  onConfirm,
  onClose,
}: NameDialogProps) => (
  <CustomModal visible={visible} title={title} buttonAlone={t('SC1000320')} onConfirm={onConfirm} onOutside={onClose}>
    <Field
      autoFocus
      selectTextOnFocus
      label={`${label}:`}
      value={name}
      onChangeText={onChange}
      returnKeyType="done"
      onSubmitEditing={() => void onConfirm()}
    />
  </CustomModal>
);

/** Only the first one goes at each change: typed, none ever appears. */
const notInNames = /[(){}']/;

/** A settings page takes the name as it is typed. */
export const RenameDialog = observer(({ binding, inSettings }: { binding: DeviceBinding; inSettings?: true }) => (
  <NameDialog
    visible={binding.state.isShowUpdateName}
    title={inSettings ? undefined : t('SC1000188')}
    label={inSettings ? undefined : t('SC1000189')}
    name={binding.offeredName}
    onChange={name => (binding.state.updateNickName = inSettings ? name : name.replace(notInNames, ''))}
    onConfirm={() => binding.xiuGaiNickName()}
    onClose={() => (binding.state.isShowUpdateName = false)}
  />
));
