/** The view of a single relay's screen. */
import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { CustomModal } from '../../widgets/overlay/dialogs';
import { Card, Page } from '../../widgets/Page';
import { BusyOverlayView } from '../kit/link/BusyOverlayView';
import { isAtLeastVersion } from '../kit/firmware/firmware';
import { ConfirmDeleteDialog } from '../kit/binding/ConfirmDeleteDialog';
import { DeviceCard } from '../kit/page/DeviceCard';
import { WhileOnline } from '../kit/page/OfflineView';
import { ConfirmPowerOnDialog } from '../kit/entry/ConfirmPowerOnDialog';
import { RenameDialog } from '../kit/binding/RenameDialog';
import { PowerOnChoices } from './PowerOnChoices';
import { RelayControls } from './RelayControls';
import { RelayInchingDialog } from '../kit/entry/RelayInchingDialog';
import { RelaySwitch } from './RelaySwitch';

const RelaySwitchView = ({ screen }: { screen: RelaySwitch }) => {
  const { state, binding, inching, powerOn, busy } = screen;
  const closeHelp = () => (state.shangDianBaoChiTiShiVisible = false);
  return (
    <Page>
      <DeviceCard screen={screen} />
      <WhileOnline isOnline={state.zaiXian}>
        <RelayControls screen={screen} hasLog={isAtLeastVersion(state.guJianVersion, 'V1.2.0')} />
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
      <ConfirmPowerOnDialog powerOn={powerOn} />
      <RelayInchingDialog inching={inching} onConfirm={() => screen.jiDianQiZiSuoUpdate()} />
      <RenameDialog binding={binding} />
      <ConfirmDeleteDialog binding={binding} />
      <BusyOverlayView busy={busy} />
    </Page>
  );
};

export default createScreen(RelaySwitch, RelaySwitchView);
