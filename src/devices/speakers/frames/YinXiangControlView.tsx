/** Draws a speaker that speaks in frames: one column, which grows with what its firmware can do. */
import { observer } from 'mobx-react-lite';
import { useCallback } from 'react';
import { ActivityIndicator, StyleSheet } from 'react-native';

import { asScreen } from '../../../navigation/asScreen';
import { t } from '../../../shell/i18n';
import { Card, Page } from '../../../widgets/Page';
import { colors } from '../../../widgets/theme';
import { EqualizerSheet } from '../cards/EqualizerSheet';
import { Connecting, SpeakerCard } from '../cards/LinkCards';
import { PlayerCard, VolumeSlider, VolumeStepper } from '../cards/PlayerCard';
import { EqualizerRow, TracksRow } from '../cards/SheetRows';
import { TrackSheet } from '../cards/TrackSheet';
import { codes, type Track } from './incoming';
import { commands } from './outgoing';
import { PanelCards } from './PanelCards';
import { YinXiangControl } from './YinXiangControl';

interface Props {
  screen: YinXiangControl;
}

const Player = observer(({ screen }: Props) => {
  const { panel } = screen;
  const volume = panel.state.yinliangji;
  return (
    <PlayerCard
      playing={panel.state.boFangZhuangTai ? panel.state.boFangZhuangTai === codes.playing : undefined}
      onPrevious={() => panel.command(commands.shangYiQu)}
      onPlay={() => panel.command(commands.boFang)}
      onNext={() => panel.command(commands.xiaYiQu)}
    >
      {panel.hasVersion() ? (
        <VolumeSlider volume={volume} onSlidingComplete={to => screen.setVolume(to)} />
      ) : (
        <VolumeStepper
          volume={volume}
          onDown={() => panel.command(commands.yinLiangJian)}
          onUp={() => panel.command(commands.yinLiangJia)}
        />
      )}
    </PlayerCard>
  );
});

const Features = observer(({ screen }: Props) => {
  const { panel, tracks } = screen;
  const onUsb = panel.state.boFangMoShi === codes.usb;
  return (
    <Card>
      <EqualizerRow onPress={() => screen.openEqualizer()} />
      {onUsb ? <TracksRow count={tracks.state.geQuList.length} onPress={() => tracks.open()} below /> : null}
    </Card>
  );
});

const Sheets = observer(({ screen }: Props) => {
  const { panel, tracks } = screen;
  const { geQuList, dangQianBoFangId, chaKanLieBiao, nextPageShow, loadComplete } = tracks.state;
  const play = useCallback((track: Track) => tracks.play(track), [tracks]);
  return (
    <>
      <TrackSheet
        visible={chaKanLieBiao && panel.state.boFangMoShi === codes.usb}
        tracks={geQuList}
        playingId={dangQianBoFangId}
        more={loadComplete ? undefined : t(nextPageShow ? 'LANYA加载中' : 'LANYA获取更多')}
        onTrack={play}
        onMore={() => tracks.more()}
        onRefresh={() => tracks.refresh()}
        onClose={() => tracks.close()}
      />
      <EqualizerSheet
        visible={screen.state.junHengQiDaKai}
        gains={Object.values(screen.gains.shown)}
        onBand={(band, gain) => screen.changeEQ(band, gain)}
        onReset={() => screen.resetEQ()}
        onClose={() => (screen.state.junHengQiDaKai = false)}
      />
    </>
  );
});

function YinXiangControlView({ screen }: Props) {
  const { panel, state } = screen;
  if (!state.isConnected) return state.isZhiJieLianJieZhong ? <Connecting /> : <Page>{null}</Page>;
  return (
    <Page testID="speaker">
      <SpeakerCard
        name={screen.deviceName}
        id={screen.lianJieMAC}
        version={panel.state.dangQianBanBen}
        onDisconnect={() => screen.disconnect()}
      />
      <Player screen={screen} />
      {/* The version decides what there is, and comes seconds later: nothing moves then. */}
      {panel.hasVersion() || state.isOld ? (
        <>
          {panel.isNewFirmware() ? <Features screen={screen} /> : null}
          <PanelCards panel={panel} customEffect={panel.hasVersion()} />
        </>
      ) : (
        <ActivityIndicator color={colors.accent} style={styles.wait} />
      )}
      <Sheets screen={screen} />
    </Page>
  );
}

const styles = StyleSheet.create({ wait: { marginTop: 40 } });

export default asScreen(YinXiangControl, YinXiangControlView);
