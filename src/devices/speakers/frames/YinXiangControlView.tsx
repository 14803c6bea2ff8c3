/** The view of a speaker that uses binary frames. The firmware decides which cards it shows. */
import { observer } from 'mobx-react-lite';
import { useCallback } from 'react';
import { ActivityIndicator, StyleSheet } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Card, Page } from '../../../widgets/Page';
import { colors } from '../../../widgets/theme';
import { EqualizerSheet } from '../cards/EqualizerSheet';
import { ConnectingPage, SpeakerCard } from '../cards/ConnectionCards';
import { PlayerCard, VolumeSlider, VolumeStepper } from '../cards/PlayerCard';
import { EqualizerRow, TracksRow } from '../cards/SheetRows';
import { TrackSheet } from '../cards/TrackSheet';
import { statusCodes, type Track } from './incoming';
import { commands } from './outgoing';
import { PanelCards } from './PanelCards';
import { YinXiangControl } from './YinXiangControl';

interface Props {
  screen: YinXiangControl;
}

/**
 * Newer firmware reports its version and accepts an absolute volume, so it gets a slider that
 * sends one value through `screen.setVolume`. Until a version is known, the stepper is shown
 * instead, which sends only the relative commands for one step up or down. The card therefore
 * switches from stepper to slider when the version arrives.
 */
const Player = observer(({ screen }: Props) => {
  const { panel } = screen;
  const { yinliangji: volume, boFangZhuangTai: playerState } = panel.state;
  // Stays `undefined` until the speaker has reported a state, so that "unknown" differs from
  // "paused". After that, only the code "01" counts as playing.
  const isPlaying = playerState ? playerState === statusCodes.playing : undefined;
  return (
    <PlayerCard
      isPlaying={isPlaying}
      onPrevious={() => panel.sendCommand(commands.shangYiQu)}
      onTogglePlay={() => panel.sendCommand(commands.boFang)}
      onNext={() => panel.sendCommand(commands.xiaYiQu)}
    >
      {panel.hasVersion() ? (
        <VolumeSlider volume={volume} onSlidingComplete={newVolume => screen.setVolume(newVolume)} />
      ) : (
        <VolumeStepper
          volume={volume}
          onVolumeDown={() => panel.sendCommand(commands.yinLiangJian)}
          onVolumeUp={() => panel.sendCommand(commands.yinLiangJia)}
        />
      )}
    </PlayerCard>
  );
});

/**
 * The tracks row depends on the reported source: it is there only while the code is "04", and
 * disappears as soon as the speaker reports another source.
 */
const EqualizerAndTracksCard = observer(({ screen }: Props) => {
  const { panel, tracks } = screen;
  const isPlayingUsb = panel.state.boFangMoShi === statusCodes.usb;
  return (
    <Card>
      <EqualizerRow onPress={() => screen.openEqualizer()} />
      {isPlayingUsb ? (
        <TracksRow count={tracks.state.geQuList.length} onPress={() => tracks.openSheet()} hasRowAbove />
      ) : null}
    </Card>
  );
});

/**
 * Both sheets stay mounted next to the cards and are shown or hidden by their `visible` flag. The
 * track sheet needs two conditions: the user has opened it and the source is still USB. If the
 * source changes, it hides even while `chaKanLieBiao` is still set.
 */
const Sheets = observer(({ screen }: Props) => {
  const { panel, tracks } = screen;
  const { geQuList, dangQianBoFangId, chaKanLieBiao, nextPageShow, loadComplete } = tracks.state;
  // Keeps the same function from render to render as long as `tracks` is the same object.
  const playTrack = useCallback((track: Track) => tracks.play(track), [tracks]);
  return (
    <>
      <TrackSheet
        visible={chaKanLieBiao && panel.state.boFangMoShi === statusCodes.usb}
        tracks={geQuList}
        playingId={dangQianBoFangId}
        moreText={loadComplete ? undefined : t(nextPageShow ? 'LANYA加载中' : 'LANYA获取更多')}
        onTrackPress={playTrack}
        onMore={() => tracks.loadMore()}
        onRefresh={() => tracks.reload()}
        onClose={() => tracks.closeSheet()}
      />
      <EqualizerSheet
        visible={screen.state.junHengQiDaKai}
        gains={Object.values(screen.gains.values)}
        onBandChange={(band, gain) => screen.changeEQ(band, gain)}
        onReset={() => screen.resetEQ()}
        onClose={() => (screen.state.junHengQiDaKai = false)}
      />
    </>
  );
});

function YinXiangControlView({ screen }: Props) {
  const { panel, state } = screen;
  // Without a connection, nothing below may render, neither cards nor sheets. The connecting page
  // appears only while an attempt is running; otherwise the page stays empty.
  if (!state.isConnected) return state.isZhiJieLianJieZhong ? <ConnectingPage /> : <Page>{null}</Page>;
  // If the version is overdue, the cards appear without it: `PanelCards` then gets
  // `hasCustomEffect` as false, and the player keeps its stepper.
  return (
    <Page testID="speaker">
      <SpeakerCard
        name={screen.deviceName}
        id={screen.lianJieMAC}
        version={panel.state.dangQianBanBen}
        onDisconnect={() => screen.disconnect()}
      />
      <Player screen={screen} />
      {/* Wait for the version, which arrives after some seconds. Otherwise cards would appear or move at that time. */}
      {panel.hasVersion() || state.isVersionOverdue ? (
        <>
          {panel.isNewFirmware() ? <EqualizerAndTracksCard screen={screen} /> : null}
          <PanelCards panel={panel} hasCustomEffect={panel.hasVersion()} />
        </>
      ) : (
        <ActivityIndicator color={colors.accent} style={styles.wait} />
      )}
      <Sheets screen={screen} />
    </Page>
  );
}

const styles = StyleSheet.create({ wait: { marginTop: 40 } });

export default createScreen(YinXiangControl, YinXiangControlView);
