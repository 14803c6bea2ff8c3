/** The view of a power-on stick's screen. */
import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { Card, Page } from '../../widgets/Page';
import { BusyOverlayView, UpgradeOverlay } from '../kit/link/BusyOverlayView';
import { ConfirmDeleteDialog } from '../kit/binding/ConfirmDeleteDialog';
import { DeviceCard } from '../kit/page/DeviceCard';
import { InchingDialog } from '../kit/entry/InchingDialog';
import { WhileOnline } from '../kit/page/OfflineView';
import { RenameDialog } from '../kit/binding/RenameDialog';
import { NoticeSwitchRow, SwitchRow } from '../kit/page/SwitchRow';
import { createLogTile, createShareTiles, TileGrid, createTimerTiles } from '../kit/page/TileGrid';
import { PcActions } from './PcActions';
import { PcState } from './PcState';
import { PcStick } from './PcStick';

const PcStickView = ({ screen }: { screen: PcStick }) => {
  const { state, autoOff, binding, schedules } = screen;
  const { jiDianQiZiSuoZhuangTai, baoChiShiJianFen } = autoOff.form.values;
  return (
    <Page>
      <DeviceCard screen={screen} />
      <WhileOnline isOnline={state.zaiXian}>
        <Card title={t('SC100081')}>
          <PcState code={state.dangQianZhuangTai} />
        </Card>
        <Card title={t('KAIJIBANG操作')}>
          <PcActions onPress={(method, question) => screen.confirmAndSendAction(method, question)} />
        </Card>
        <TileGrid
          tiles={[
            ...createShareTiles(binding),
            ...createTimerTiles(schedules),
            { icon: 'inching', label: t('KAIJIBANG自动关机'), onPress: () => autoOff.open() },
            createLogTile(screen),
          ]}
        />
        <Card title={t('KAIJIBANG设置')}>
          <SwitchRow
            label={`${t('KAIJIBANG上电自动开机')}:`}
            on={state.shangDianZiDongKaiJi}
            onSwitch={on => screen.setBootOnPower(on)}
            testID="boot"
          />
          <SwitchRow
            label={`${t('KAIJIBANG禁止按键操作')}:`}
            on={state.jinZhiShouDongGuanJi}
            onSwitch={on => screen.setKeyLock(on)}
            last={binding.isShare}
            testID="key-lock"
          />
          <NoticeSwitchRow
            isShare={binding.isShare}
            stateText={state.weixinNotice ? t('KAIJIBANG打开') : t('KAIJIBANG关闭')}
            on={state.weixinNotice}
            onSwitch={on => screen.setWeiXinNotice(on)}
          />
        </Card>
      </WhileOnline>
      <InchingDialog
        visible={autoOff.state.isShowZiSuo}
        title={t('KAIJIBANG自动关机设置')}
        note={t('KAIJIBANG时间范围')}
        on={jiDianQiZiSuoZhuangTai}
        onSwitch={on => autoOff.form.changeSettings({ jiDianQiZiSuoZhuangTai: on })}
        timeLabel={t('KAIJIBANG延时')}
        times={[{ value: baoChiShiJianFen, unit: t('SC1000309'), onChange: text => autoOff.setMinutes(text) }]}
        onConfirm={() => screen.jiDianQiZiSuoUpdate()}
        onClose={() => autoOff.close()}
      />
      <RenameDialog binding={binding} />
      <ConfirmDeleteDialog binding={binding} />
      <BusyOverlayView busy={screen.busy} />
      <UpgradeOverlay upgrade={screen.upgrade} />
    </Page>
  );
};

export default createScreen(PcStick, PcStickView);
