/** The view of `TimeClock`. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { keepChinese, t } from '../../shell/i18n';
import { ChoiceDialog } from '../../widgets/overlay/ChoiceDialog';
import { Card, Page, Row } from '../../widgets/Page';
import { Icon } from '../../widgets/Icon';
import { Slider } from '../../widgets/slider/Slider';
import { colors } from '../../widgets/theme';
import { ChoiceRow } from '../kit/page/ChoiceRow';
import { ConfirmDeleteDialog } from '../kit/binding/ConfirmDeleteDialog';
import { RenameDialog } from '../kit/binding/RenameDialog';
import { BusyOverlayView } from '../kit/link/BusyOverlayView';
import { DeviceCard } from '../kit/page/DeviceCard';
import { WhileOnline } from '../kit/page/OfflineView';
import { SwitchRow } from '../kit/page/SwitchRow';
import { createShareTiles, type Tile, TileGrid } from '../kit/page/TileGrid';
import { WaitingForDevice } from '../kit/page/WaitingForDevice';
import { AutoBacklightDialog } from './AutoBacklightDialog';
import { clockUtcTable, limitCityTable } from './settings';
import { TimeClock } from './TimeClock';

const cityLabel = keepChinese('机动车尾号限行城市：');

const DisplayCard = observer(({ clock }: { clock: TimeClock }) => {
  const { Format, SLEEP } = clock.state.caoZuoResult;
  return (
    <Card>
      <ChoiceRow
        label={t('SHOUSHI时间制式')}
        choices={[12, 24].map(value => ({ label: `${value}h`, value }))}
        selected={Format}
        onChoice={hours => clock.setHourFormat(hours)}
      />
      <SwitchRow
        label={`${t('SHOUSHI休眠')}:`}
        on={SLEEP}
        onSwitch={on => clock.timeSet('SLEEP', Number(on))}
        last
        testID="sleep"
      />
    </Card>
  );
});

const OnlineControls = observer(({ clock }: { clock: TimeClock }) => {
  const { state, hasRecentFirmware } = clock;
  const tiles: Tile[] = [
    ...createShareTiles(clock.binding),
    { icon: 'alarm', label: t('SHOUSHI闹钟'), onPress: () => clock.openAlarms() },
    { icon: 'bluetooth', label: t('SHOUSHI蓝牙'), onPress: () => clock.navigation.navigate('BlueYinXiangScreen') },
  ];
  if (hasRecentFirmware)
    tiles.push({ icon: 'autoBacklight', label: t('SHOUSHI自动背光'), onPress: () => clock.autoBacklight.open() });
  return (
    <>
      <Card title={t('SC100081')}>
        <Row
          label={t('SHOUSHI关闭闹钟')}
          onPress={() => clock.closeAlarm()}
          endContent={<Icon name="alarmOff" color={colors.accent} />}
        />
        {hasRecentFirmware ? (
          <Row
            label={t('DIANYUAN时区')}
            value={state.caoZuoResult.zoneLabel}
            onPress={() => (state.shiquModalShow = true)}
            testID="zone"
          />
        ) : null}
        <Row
          label={t('SHOUSHI同步时区')}
          onPress={() => clock.syncTimezone()}
          endContent={<Icon name="syncZone" color={colors.accent} />}
        />
        <Row label={`${t('SHOUSHI背光等级')}: ${Number.isNaN(state.BL) ? '--' : state.BL}`} last testID="level" />
        <View style={styles.track}>
          <Slider
            label={t('SHOUSHI背光等级')}
            value={state.BL || 1}
            minimumValue={1}
            maximumValue={8}
            onValueChange={level => (state.BL = level)}
            onSlidingComplete={level => clock.timeSet('BL', level)}
            testID="level-slider"
          />
        </View>
      </Card>
      <TileGrid tiles={tiles} />
      {clock.params.isNewVersion ? (
        <Card>
          <Row
            label={cityLabel}
            value={limitCityTable[state.caoZuoResult.LIMIT]}
            onPress={() => (state.cityModalShow = true)}
            endContent={<Icon name="down" size={20} color={colors.faint} />}
            last
            testID="city"
          />
        </Card>
      ) : null}
    </>
  );
});

const ChoiceDialogs = observer(({ clock }: { clock: TimeClock }) => {
  const { state } = clock;
  const closeTimezones = () => (state.shiquModalShow = false);
  const closeCities = () => (state.cityModalShow = false);
  return (
    <>
      <ChoiceDialog
        visible={state.shiquModalShow}
        title={t('DIANYUAN时区')}
        choices={clockUtcTable}
        selected={state.caoZuoResult.UTC}
        onChoice={offset => clock.setTimezone(offset)}
        onClose={closeTimezones}
        onBackKey={closeTimezones}
      />
      <ChoiceDialog
        visible={state.cityModalShow}
        title={cityLabel}
        choices={limitCityTable.map((label, value) => ({ label, value }))}
        selected={state.caoZuoResult.LIMIT}
        onChoice={index => clock.onPickerSelect(index)}
        onClose={closeCities}
        onBackKey={closeCities}
      />
    </>
  );
});

const TimeClockView = ({ screen: clock }: { screen: TimeClock }) => (
  <>
    {clock.state.jiaZaiZhong ? (
      <WaitingForDevice text={`${t('SHOUSHI数据加载中')}...`} />
    ) : (
      <Page>
        <DeviceCard screen={clock} />
        <WhileOnline isOnline={clock.state.zaiXian}>
          <DisplayCard clock={clock} />
          <OnlineControls clock={clock} />
        </WhileOnline>
      </Page>
    )}
    <ChoiceDialogs clock={clock} />
    <AutoBacklightDialog dialog={clock.autoBacklight} />
    <RenameDialog binding={clock.binding} />
    <ConfirmDeleteDialog binding={clock.binding} />
    <BusyOverlayView busy={clock.busy} />
  </>
);

export default createScreen(TimeClock, TimeClockView);

const styles = StyleSheet.create({
  track: { paddingHorizontal: 13, paddingBottom: 14, marginTop: -8 },
});
