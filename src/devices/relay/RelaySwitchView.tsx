/** What the relay's page shows. */
import { asScreen } from '../../navigation/asScreen';
import { t } from '../../shell/i18n';
import { CustomModal } from '../../widgets/dialogs';
import { Card, Page } from '../../widgets/Page';
import { BusyCover } from '../kit/BusyCover';
import { DeleteConfirm } from '../kit/DeleteConfirm';
import { DeviceCard } from '../kit/DeviceCard';
import { OfflineView } from '../kit/OfflineView';
import { PowerOnConfirm } from '../kit/PowerOnConfirm';
import { RenameDialog } from '../kit/RenameDialog';
import { logTile, loopTile, shareTile, TileGrid, timerTiles } from '../kit/TileGrid';
import { PowerOnChoices } from './PowerOnChoices';
import { PwmControls } from './PwmControls';
import { RelayButton } from './RelayButton';
import { RelayInching } from './RelayInching';
import { RelaySwitch } from './RelaySwitch';

const RelaySwitchView = ({ screen }: { screen: RelaySwitch }) => {
  const { state, binding, schedules, inching, powerOn, busy } = screen;
  const closeHelp = () => (state.shangDianBaoChiTiShiVisible = false);
  return (
    <Page>
      <DeviceCard
        binding={binding}
        fname={screen.params.fname}
        zaiXian={state.zaiXian}
        guJianVersion={state.guJianVersion}
        guJianBanBen={screen.device.guJianBanBen}
        guJianShengJi={() => screen.guJianShengJi()}
      />
      {state.zaiXian ? (
        <>
          <Card title={t('SC100081')}>
            <RelayButton on={state.kaiGuan} onPress={() => screen.kaiGuan()} />
            <PwmControls screen={screen} />
          </Card>
          <TileGrid
            tiles={[
              ...shareTile(binding),
              ...timerTiles(schedules),
              loopTile(schedules),
              { picture: 'inching', label: t('SC1000170'), onPress: () => screen.openInching() },
              ...(state.guJianVersion < 'V1.2.0' ? [] : [logTile(screen)]),
            ]}
          />
        </>
      ) : (
        <OfflineView />
      )}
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
      <RelayInching inching={inching} onConfirm={() => screen.jiDianQiZiSuoUpdate(inching.holdTime)} />
      <RenameDialog binding={binding} />
      <DeleteConfirm binding={binding} />
      <BusyCover busy={busy} />
    </Page>
  );
};

export default asScreen(RelaySwitch, RelaySwitchView);
