/** The view of an offline controller's screen. */
import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { Card, Page } from '../../widgets/Page';
import { RenameDialog } from '../kit/binding/RenameDialog';
import { ConfirmPowerOnDialog } from '../kit/entry/ConfirmPowerOnDialog';
import { RelayInchingDialog } from '../kit/entry/RelayInchingDialog';
import { BusyOverlayView, UpgradeOverlay } from '../kit/link/BusyOverlayView';
import { DeviceCard } from '../kit/page/DeviceCard';
import { WhileOnline } from '../kit/page/OfflineView';
import { NoticeSwitchRow, SwitchRow } from '../kit/page/SwitchRow';
import { OfflineController } from './OfflineController';
import { PowerOnChoices } from './PowerOnChoices';
import { RelayControls } from './RelayControls';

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
        <NoticeSwitchRow
          isShare={binding.isShare}
          on={state.weixinNotice}
          onSwitch={on => screen.setWeiXinNotice(on)}
        />
      </Card>
      <ConfirmPowerOnDialog powerOn={powerOn} />
      <RelayInchingDialog inching={inching} onConfirm={() => screen.jiDianQiZiSuoUpdate()} />
      <RenameDialog binding={binding} />
      <BusyOverlayView busy={screen.busy} />
      <UpgradeOverlay upgrade={screen.upgrade} />
    </Page>
  );
};

export default createScreen(OfflineController, OfflineControllerView);
