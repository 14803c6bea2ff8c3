/** The view of all climate controllers. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { Card, Page, Row } from '../../widgets/Page';
import { SegmentedControl } from '../../widgets/entry/SegmentedControl';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { RenameDialog } from '../kit/binding/RenameDialog';
import { OffsetDialog } from '../kit/entry/OffsetDialog';
import { PowerOnDialog } from '../kit/entry/PowerOnDialog';
import { RelayInchingDialog } from '../kit/entry/RelayInchingDialog';
import { BusyOverlayView } from '../kit/link/BusyOverlayView';
import { DeviceCard } from '../kit/page/DeviceCard';
import { WhileOnline } from '../kit/page/OfflineView';
import { SwitchRow } from '../kit/page/SwitchRow';
import { createShareTiles, TileGrid } from '../kit/page/TileGrid';
import { type ChannelProps, channelTexts, RangeCard, RelayCard } from './ChannelCard';
import type { ClimateController, Unit } from './ClimateController';
import { PianoController } from './PianoController';
import { TwoRelayController } from './TwoRelayController';

type Props = { screen: ClimateController };

/** The translations of these texts end with a colon, which isn't needed here. */
const getModeText = (isAutomatic: boolean | undefined) =>
  t(isAutomatic ? 'SC1000231' : 'SC1000232').replace(/:\s*$/, '');

const UnitAndMode = observer(({ screen }: Props) => (
  <Card>
    <Row
      label={t('SC1000258')}
      value={
        <SegmentedControl<Unit>
          small
          label={t('SC1000258')}
          choices={[
            { label: '℃', value: 'C' },
            { label: '℉', value: 'F' },
          ]}
          selected={screen.state.unit}
          onChoice={unit => screen.setUnit(unit)}
        />
      }
    />
    <SwitchRow
      label={t('SC1000230')}
      stateText={getModeText(screen.state.isZiDong)}
      on={screen.state.isZiDong}
      onSwitch={automatic => screen.sheZhiMoShi(automatic)}
      last
      testID="mode"
    />
  </Card>
));

const Tiles = observer(({ screen }: Props) => {
  const tiles = createShareTiles(screen.binding);
  const { jiTing } = screen.state;
  if (screen.toggleEmergencyStop)
    tiles.push({
      icon: 'emergencyStop',
      label: t('GANGQIN急停'),
      isSwitch: true,
      on: jiTing,
      onPress: () => screen.toggleEmergencyStop?.(),
    });
  return tiles.length ? <TileGrid tiles={tiles} /> : null;
});

const ChannelDialogs = observer(({ screen, channel }: ChannelProps) => {
  const { state, index } = channel;
  const inching = screen.inchings[index];
  return (
    <>
      <OffsetDialog
        visible={state.isShowJiaoZheng}
        title={t(channelTexts[index].offset)}
        value={channel.offset.values.text}
        unit={channel.isTemperature ? screen.getUnitSign(channel) : '%(RH)'}
        limit={screen.getMaxOffset(channel)}
        isInvalid={screen.isOffsetInvalid(channel)}
        onChangeText={text => screen.changeOffset(channel, text)}
        onConfirm={() => screen.confirmOffset(channel)}
        busy={screen.busy.state.kaiGuanZheZhao}
        onClose={() => (state.isShowJiaoZheng = false)}
      />
      <PowerOnDialog
        visible={state.selectShangDianVisable}
        selected={state.shangDianStatus}
        closeOnTitlePress
        onChoice={code => screen.setPowerOnState(channel, code)}
        onClose={() => (state.selectShangDianVisable = false)}
      />
      {inching ? (
        <RelayInchingDialog inching={inching} onConfirm={() => screen.jiDianQiZiSuoUpdate?.(channel)} />
      ) : null}
    </>
  );
});

const ClimateView = ({ screen }: Props) => {
  const { state, layout, channels } = screen;
  const ChannelCard = state.isZiDong ? RangeCard : RelayCard;
  return (
    <Page testID="climate">
      <DeviceCard screen={screen} upToDateText={layout.upToDateText && t(layout.upToDateText)} />
      {state.zaiXian ? <UnitAndMode screen={screen} /> : null}
      <Text role="heading" style={styles.section}>
        {t(layout.section)}
      </Text>
      <WhileOnline isOnline={state.zaiXian}>
        {channels.map(channel => (
          <View key={channel.index} testID={channel.isTemperature ? 'temperature' : 'humidity'}>
            <ChannelCard screen={screen} channel={channel} />
          </View>
        ))}
      </WhileOnline>
      <Tiles screen={screen} />
      {channels.map(channel => (
        <ChannelDialogs key={channel.index} screen={screen} channel={channel} />
      ))}
      <RenameDialog binding={screen.binding} />
      <BusyOverlayView busy={screen.busy} />
    </Page>
  );
};

const styles = StyleSheet.create({
  section: { color: colors.quiet, fontSize: font.small, marginLeft: 4, marginBottom: -8 },
});

export const TwoRelayScreen = createScreen<ClimateController>(TwoRelayController, ClimateView);
export const PianoScreen = createScreen<ClimateController>(PianoController, ClimateView);
