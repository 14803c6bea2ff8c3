/** What the power-on stick's page shows. */
import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { Card, Page } from '../../widgets/Page';
import { BusyOverlayView, UpgradeOverlay } from '../kit/link/BusyOverlayView';
import { DeleteConfirm } from '../kit/binding/DeleteConfirm';
import { DeviceCard } from '../kit/page/DeviceCard';
import { InchingDialog } from '../kit/entry/InchingDialog';
import { WhileOnline } from '../kit/page/OfflineView';
import { RenameDialog } from '../kit/binding/RenameDialog';
import { NoticeRow, SwitchRow } from '../kit/page/SwitchRow';
import { logTile, shareTile, TileGrid, timerTiles } from '../kit/page/TileGrid';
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
          <PcActions onPress={(method, question) => screen.operate(method, question)} />
        </Card>
        <TileGrid
          tiles={[
            ...shareTile(binding),
            ...timerTiles(schedules),
            { icon: 'inching', label: t('KAIJIBANG自动关机'), onPress: () => autoOff.open() },
            logTile(screen),
          ]}
        />
        <Card title={t('KAIJIBANG设置')}>
          <SwitchRow
            label={`${t('KAIJIBANG上电自动开机')}:`}
            on={state.shangDianZiDongKaiJi}
            onSwitch={on => screen.setBoot(on)}
            testID="boot"
          />
          <SwitchRow
            label={`${t('KAIJIBANG禁止按键操作')}:`}
            on={state.jinZhiShouDongGuanJi}
            onSwitch={on => screen.setKeyLock(on)}
            last={binding.isShare}
            testID="key-lock"
          />
          <NoticeRow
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
        onSwitch={on => autoOff.form.change({ jiDianQiZiSuoZhuangTai: on })}
        timeLabel={t('KAIJIBANG延时')}
        times={[{ value: baoChiShiJianFen, unit: t('SC1000309'), onChange: text => autoOff.setMinutes(text) }]}
        onConfirm={() => screen.jiDianQiZiSuoUpdate()}
        onClose={() => autoOff.close()}
      />
      <RenameDialog binding={binding} />
      <DeleteConfirm binding={binding} />
      <BusyOverlayView busy={screen.busy} />
      <UpgradeOverlay upgrade={screen.upgrade} />
    </Page>
  );
};

export default createScreen(PcStick, PcStickView);
