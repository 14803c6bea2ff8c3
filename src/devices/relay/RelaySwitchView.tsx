/** What the relay's page shows. */
import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { CustomModal } from '../../widgets/overlay/dialogs';
import { Card, Page } from '../../widgets/Page';
import { BusyOverlayView } from '../kit/link/BusyOverlayView';
import { DeleteConfirm } from '../kit/binding/DeleteConfirm';
import { DeviceCard } from '../kit/page/DeviceCard';
import { WhileOnline } from '../kit/page/OfflineView';
import { PowerOnConfirm } from '../kit/entry/PowerOnConfirm';
import { RenameDialog } from '../kit/binding/RenameDialog';
import { PowerOnChoices } from './PowerOnChoices';
import { RelayControls } from './RelayControls';
import { RelayInching } from '../kit/entry/RelayInching';
import { RelaySwitch } from './RelaySwitch';

const RelaySwitchView = ({ screen }: { screen: RelaySwitch }) => {
  const { state, binding, inching, powerOn, busy } = screen;
  const closeHelp = () => (state.shangDianBaoChiTiShiVisible = false);
  return (
    <Page>
      <DeviceCard screen={screen} />
      <WhileOnline isOnline={state.zaiXian}>
        <RelayControls screen={screen} hasLog={state.guJianVersion >= 'V1.2.0'} />
      </WhileOnline>
      <Card>
        <PowerOnChoices powerOn={powerOn} onHelp={() => (state.shangDianBaoChiTiShiVisible = true)} />
      </Card>
      <CustomModal
        visible={state.shangDianBaoChiTiShiVisible}
        title={t('提示信息')}
        button1={t('取消')}
        button2={t('知道了')}
        onCancel={closeHelp}
        onConfirm={closeHelp}
      >
        {t('上电提示')}
      </CustomModal>
      <PowerOnConfirm powerOn={powerOn} />
      <RelayInching inching={inching} onConfirm={() => screen.jiDianQiZiSuoUpdate()} />
      <RenameDialog binding={binding} />
      <DeleteConfirm binding={binding} />
      <BusyOverlayView busy={busy} />
    </Page>
  );
};

export default createScreen(RelaySwitch, RelaySwitchView);
