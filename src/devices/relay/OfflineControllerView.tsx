/** What the offline controller's page shows. */
import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { Card, Page } from '../../widgets/Page';
import { BusyOverlayView, UpgradeOverlay } from '../kit/link/BusyOverlayView';
import { DeviceCard } from '../kit/page/DeviceCard';
import { WhileOnline } from '../kit/page/OfflineView';
import { PowerOnConfirm } from '../kit/entry/PowerOnConfirm';
import { RenameDialog } from '../kit/binding/RenameDialog';
import { NoticeRow, SwitchRow } from '../kit/page/SwitchRow';
import { OfflineController } from './OfflineController';
import { PowerOnChoices } from './PowerOnChoices';
import { RelayControls } from './RelayControls';
import { RelayInching } from '../kit/entry/RelayInching';

const OfflineControllerView = ({ screen }: { screen: OfflineController }) => {
  const { state, binding, inching, powerOn } = screen;
  return (
    <Page>
      <DeviceCard screen={screen} />
      <WhileOnline isOnline={state.zaiXian}>
        <RelayControls screen={screen} hasLog />
      </WhileOnline>
      <Card>
        <PowerOnChoices powerOn={powerOn} />
        <SwitchRow
          label={t('INDEXWENDU01指示灯')}
          on={state.zhiShiDeng}
          onSwitch={on => screen.setZhiShiDeng(on ? 0 : 1)}
          last={binding.isShare}
          testID="led"
        />
        <NoticeRow isShare={binding.isShare} on={state.weixinNotice} onSwitch={on => screen.setWeiXinNotice(on)} />
      </Card>
      <PowerOnConfirm powerOn={powerOn} />
      <RelayInching inching={inching} onConfirm={() => screen.jiDianQiZiSuoUpdate()} />
      <RenameDialog binding={binding} />
      <BusyOverlayView busy={screen.busy} />
      <UpgradeOverlay upgrade={screen.upgrade} />
    </Page>
  );
};

export default createScreen(OfflineController, OfflineControllerView);
