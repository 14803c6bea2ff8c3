/** Asks for confirmation before a device is deleted from the account. */
import { observer } from 'mobx-react-lite';

import { t } from '../../../shell/i18n';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import type { DeviceBinding } from './DeviceBinding';

export const ConfirmDeleteDialog = observer(({ binding }: { binding: DeviceBinding }) => {
  const close = () => (binding.state.shanChuSheBeiTiShiVisible = false);
  return (
    <CustomModal
      danger
      visible={binding.state.shanChuSheBeiTiShiVisible}
      title={t('提示信息')}
      button1={t('取消')}
      button2={t('确认')}
      onCancel={close}
      onConfirm={() => {
        close();
        void binding.shanChuSheBei();
      }}
    >
      {t('确认要删除当前设备吗')}
    </CustomModal>
  );
});
