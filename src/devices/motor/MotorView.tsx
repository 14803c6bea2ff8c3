/** The view of the motor controller. */
import { observer } from 'mobx-react-lite';

import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { Card, Page } from '../../widgets/Page';
import { ChoiceRow } from '../kit/page/ChoiceRow';
import { ConfirmDeleteDialog } from '../kit/binding/ConfirmDeleteDialog';
import { RenameDialog } from '../kit/binding/RenameDialog';
import { ConfirmPowerOnDialog } from '../kit/entry/ConfirmPowerOnDialog';
import { ValueEditDialog } from '../kit/entry/ValueEditDialog';
import { BusyOverlayView } from '../kit/link/BusyOverlayView';
import { DeviceCard } from '../kit/page/DeviceCard';
import { WhileOnline } from '../kit/page/OfflineView';
import { NoticeSwitchRow, SwitchRow } from '../kit/page/SwitchRow';
import { createLoopTile, createShareTiles, TileGrid, createTimerTiles } from '../kit/page/TileGrid';
import { ModbusPanel, BaudRatePicker } from './ModbusPanel';
import { Motor } from './Motor';
import { LevelPicker, OutputPanel } from './OutputPanel';
import { workModes } from './quantities';
import { DutyPanel, FrequencyPanel, StatusPanel } from './speedPanels';
import { SoftStartPanel, TimePanel } from './timePanels';

const SettingsCard = observer(({ motor }: { motor: Motor }) => {
  const { state, powerOn, binding } = motor;
  const hasNotice = state.zaiXian && !binding.isShare;
  return (
    <Card>
      <SwitchRow
        label={`${t('SHEBEICAOZUO开机')}:`}
        on={state.hasStatus ? state.shangDianStatus === 1 : undefined}
        onSwitch={on => powerOn.choose(Number(on))}
        testID="power-on"
      />
      <SwitchRow
        label={`${t('SHEBEICAOZUO按键锁')}:`}
        on={state.hasStatus ? state.buttonLock === 1 : undefined}
        onSwitch={() => motor.toggleKeyLock()}
        testID="key-lock"
      />
      <ChoiceRow
        label={`${t('SHEBEICAOZUO模式')}:`}
        last={!hasNotice}
        choices={[
          { label: t('SHEBEICAOZUO普通'), value: workModes.normal },
          { label: t('SHEBEICAOZUO精细'), value: workModes.fine },
        ]}
        selected={state.workMode}
        onChoice={mode => motor.setMode(mode)}
      />
      {hasNotice ? (
        <NoticeSwitchRow
          isShare={binding.isShare}
          on={state.hasStatus ? state.weixinNotice : undefined}
          onSwitch={() => motor.toggleSwitch('wechat')}
        />
      ) : null}
    </Card>
  );
});

const MotorView = ({ screen: motor }: { screen: Motor }) => {
  const { state, binding, schedules, dialogs } = motor;
  return (
    <Page>
      <DeviceCard screen={motor} />
      <SettingsCard motor={motor} />
      <WhileOnline isOnline={state.zaiXian}>
        <StatusPanel motor={motor} />
        <FrequencyPanel motor={motor} />
        <DutyPanel motor={motor} />
        <TimePanel motor={motor} />
        <SoftStartPanel motor={motor} />
        <OutputPanel motor={motor} />
        <ModbusPanel motor={motor} />
        <TileGrid tiles={[...createTimerTiles(schedules), createLoopTile(schedules), ...createShareTiles(binding)]} />
      </WhileOnline>
      <ConfirmPowerOnDialog powerOn={motor.powerOn} />
      <RenameDialog binding={binding} />
      <BaudRatePicker motor={motor} />
      <LevelPicker dialogs={dialogs} />
      <ValueEditDialog edit={dialogs.valueEdit} />
      <ConfirmDeleteDialog binding={binding} />
      <BusyOverlayView busy={motor.busy} />
    </Page>
  );
};

export default createScreen(Motor, MotorView);
