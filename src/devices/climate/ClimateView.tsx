/** What the page of a controller of temperature and humidity shows. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { asScreen } from '../../navigation/asScreen';
import { t } from '../../shell/i18n';
import { Card, Page, Row } from '../../widgets/Page';
import { Segments } from '../../widgets/entry/Segments';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { RenameDialog } from '../kit/binding/RenameDialog';
import { OffsetDialog } from '../kit/entry/OffsetDialog';
import { PowerOnDialog } from '../kit/entry/PowerOnDialog';
import { RelayInching } from '../kit/entry/RelayInching';
import { BusyCover } from '../kit/line/BusyCover';
import { DeviceCard } from '../kit/page/DeviceCard';
import { WhileOnline } from '../kit/page/OfflineView';
import { SwitchRow } from '../kit/page/SwitchRow';
import { shareTile, TileGrid } from '../kit/page/TileGrid';
import { type ChannelProps, channelWords, RangeCard, RelayCard } from './ChannelCard';
import type { ClimateController, Unit } from './ClimateController';
import { IndexWenShiDu02 } from './PianoController';
import { IndexWenShiDu01 } from './TwoRelayController';

type Props = { screen: ClimateController };

const UnitAndMode = observer(({ screen }: Props) => (
  <Card>
    <Row
      label={t('SC1000258')}
      value={
        <Segments<Unit>
          small
          label={t('SC1000258')}
          choices={[
            { label: '℃', value: 'C' },
            { label: '℉', value: 'F' },
          ]}
          marked={screen.state.unit}
          onChoice={unit => screen.chooseUnit(unit)}
        />
      }
    />
    <SwitchRow
      label={t('SC1000230')}
      word={t(screen.state.isZiDong ? 'SC1000231' : 'SC1000232').replace(/:\s*$/, '')}
      on={screen.state.isZiDong}
      onSwitch={automatic => screen.sheZhiMoShi(automatic)}
      last
      testID="mode"
    />
  </Card>
));

const Tiles = observer(({ screen }: Props) => {
  const tiles = shareTile(screen.binding);
  const { jiTing } = screen.state;
  if (screen.switchStop)
    tiles.push({
      picture: 'emergencyStop',
      label: t('GANGQIN急停'),
      isSwitch: true,
      on: jiTing,
      onPress: () => screen.switchStop?.(),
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
        title={t(channelWords[index].offset)}
        value={channel.offset.shown.text}
        unit={channel.isTemperature ? screen.signOf(channel) : '%(RH)'}
        limit={screen.offsetLimitOf(channel)}
        wrong={screen.isOffsetWrong(channel)}
        onChangeText={text => screen.typeOffset(channel, text)}
        onConfirm={() => screen.confirmOffset(channel)}
        busy={screen.busy.state.kaiGuanZheZhao}
        onClose={() => (state.isShowJiaoZheng = false)}
      />
      <PowerOnDialog
        visible={state.selectShangDianVisable}
        marked={state.shangDianStatus}
        titleCloses
        onChoice={code => screen.choosePowerOn(channel, code)}
        onClose={() => (state.selectShangDianVisable = false)}
      />
      {inching ? <RelayInching inching={inching} onConfirm={() => screen.jiDianQiZiSuoUpdate?.(channel)} /> : null}
    </>
  );
});

const ClimateView = ({ screen }: Props) => {
  const { state, look, channels } = screen;
  const ChannelCard = state.isZiDong ? RangeCard : RelayCard;
  return (
    <Page testID="climate">
      <DeviceCard screen={screen} upToDate={look.upToDate && t(look.upToDate)} />
      {state.zaiXian ? <UnitAndMode screen={screen} /> : null}
      <Text role="heading" style={styles.section}>
        {t(look.section)}
      </Text>
      <WhileOnline online={state.zaiXian}>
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
      <BusyCover busy={screen.busy} />
    </Page>
  );
};

const styles = StyleSheet.create({
  section: { color: colors.quiet, fontSize: font.small, marginLeft: 4, marginBottom: -8 },
});

export const TwoRelayScreen = asScreen<ClimateController>(IndexWenShiDu01, ClimateView);
export const PianoScreen = asScreen<ClimateController>(IndexWenShiDu02, ClimateView);
