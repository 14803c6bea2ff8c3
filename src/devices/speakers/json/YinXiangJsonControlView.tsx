/** The view of a speaker that uses the JSON protocol: the player, and three tabs below it. */
import { observer } from 'mobx-react-lite';
import { useCallback } from 'react';
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Card, Page } from '../../../widgets/Page';
import { SegmentedControl } from '../../../widgets/entry/SegmentedControl';
import { Text } from '../../../widgets/Text';
import { colors, font, radius, cardPadding } from '../../../widgets/theme';
import { EffectCard, LoopCard, SourceCard } from '../cards/ChipCards';
import { EqualizerSheet } from '../cards/EqualizerSheet';
import { ConnectingPage, SpeakerCard, UnreachablePage } from '../cards/ConnectionCards';
import { PlayerCard, VolumeSlider } from '../cards/PlayerCard';
import { SettingsCard } from '../cards/SettingsCard';
import { EqualizerRow, TracksRow } from '../cards/SheetRows';
import { TrackSheet } from '../cards/TrackSheet';
import { EFFECT_OPTIONS, LOOP_OPTIONS, type SpeakerOption, SOURCE_OPTIONS } from '../options';
import type { Track } from './messages';
import { type Tab, YinXiangJsonControl } from './YinXiangJsonControl';

interface Props {
  screen: YinXiangJsonControl;
}

function findLabel(options: readonly SpeakerOption[], selectedValue: string): string {
  const option = options.find(({ value }) => value === selectedValue);
  return option ? t(option.labelKey) : '';
}

const createSelection = (selectedValue: string, onSelect: (value: string) => void) => ({
  isSelected: ({ value }: SpeakerOption) => value === selectedValue,
  onChoice: ({ value }: SpeakerOption) => onSelect(value),
});

const Player = observer(({ screen }: Props) => {
  const { currentTrack, source, loop, effect, playing, volume } = screen.state;
  const modes = [findLabel(LOOP_OPTIONS, loop), findLabel(EFFECT_OPTIONS, effect)];
  return (
    <PlayerCard
      nowPlaying={{
        track: currentTrack?.name || '—',
        source: findLabel(SOURCE_OPTIONS, source) || '—',
        modes: modes.filter(Boolean).join(' · '),
      }}
      isPlaying={playing}
      onPrevious={() => screen.skipTrack('prev')}
      onTogglePlay={() => screen.togglePlay()}
      onNext={() => screen.skipTrack('next')}
    >
      <VolumeSlider
        volume={volume}
        onSlidingStart={() => screen.onVolumeDragStart()}
        onSlidingComplete={newVolume => screen.setVolume(newVolume)}
        onSlidingCancel={() => screen.onVolumeDragEnd()}
      />
    </PlayerCard>
  );
});

const TracksCard = observer(({ screen }: Props) => (
  <Card>
    <TracksRow count={screen.state.tracks.length} onPress={() => screen.openTracks()} />
  </Card>
));

const PlayTab = observer(({ screen }: Props) => (
  <>
    <SourceCard {...createSelection(screen.state.source, value => screen.setSource(value))} />
    {screen.state.source === 'usb' ? <TracksCard screen={screen} /> : null}
  </>
));

const EffectTab = observer(({ screen }: Props) => (
  <>
    <LoopCard {...createSelection(screen.state.loop, value => screen.setLoop(value))} />
    <EffectCard {...createSelection(screen.state.effect, value => screen.setEffect(value))} hasCustomEffect />
    <Card>
      <EqualizerRow onPress={() => screen.openEq()} />
    </Card>
  </>
));

const SettingsTab = observer(({ screen }: Props) => (
  <SettingsCard
    promptTone={screen.state.promptTone}
    passwordEnabled={screen.state.passwordEnabled}
    onPromptTone={on => screen.setPromptTone(on)}
    onPasswordEnabled={on => screen.setPasswordEnabled(on)}
    name={screen.btName}
    password={screen.btPassword}
    enforceMaxLength
  />
));

const tabs = {
  play: { label: 'SC1000277', Content: PlayTab },
  effect: { label: 'SC1000289', Content: EffectTab },
  settings: { label: 'KAIJIBANG设置', Content: SettingsTab },
} as const;

const Sheets = observer(({ screen }: Props) => {
  const { sheet, tracks, currentTrack, trackLoading, trackHasMore } = screen.state;
  const playTrack = useCallback((track: Track) => screen.playTrack(track), [screen]);
  return (
    <>
      <TrackSheet
        visible={sheet === 'tracks'}
        tracks={tracks}
        playingId={currentTrack?.id}
        loading={trackLoading}
        moreText={trackHasMore ? t('LANYA获取更多') : undefined}
        onTrackPress={playTrack}
        onMore={() => screen.loadMoreTracks()}
        onRefresh={() => screen.refreshTracks()}
        onClose={() => (screen.state.sheet = '')}
      />
      <EqualizerSheet
        visible={sheet === 'eq'}
        gains={Object.values(screen.gains.values)}
        onBandChange={(band, gain) => screen.setBandGain(band, gain)}
        onReset={() => screen.resetEq()}
        onClose={() => (screen.state.sheet = '')}
      />
    </>
  );
});

function YinXiangJsonControlView({ screen }: Props) {
  const { state } = screen;
  if (state.connecting) return <ConnectingPage />;
  if (!state.connected) return <UnreachablePage onReconnect={() => void screen.connect()} />;
  const { Content } = tabs[state.tab];
  return (
    <Page testID="speaker">
      <SpeakerCard name={state.name} id={screen.mac} version={state.version} onDisconnect={() => screen.disconnect()} />
      {state.errText ? (
        <View role="alert" style={styles.error}>
          <Text style={styles.errorText}>{state.errText}</Text>
        </View>
      ) : null}
      <Player screen={screen} />
      <Card style={styles.tabs}>
        <SegmentedControl
          smallText
          label={t('L0000013')}
          choices={Object.entries(tabs).map(([tab, { label }]) => ({
            label: t(label),
            value: tab as Tab,
            testID: `tab-${tab}`,
          }))}
          selected={state.tab}
          onChoice={tab => (state.tab = tab)}
        />
      </Card>
      <Content screen={screen} />
      <Sheets screen={screen} />
    </Page>
  );
}

const styles = StyleSheet.create({
  error: {
    paddingHorizontal: cardPadding,
    paddingVertical: 10,
    borderRadius: radius.field,
    backgroundColor: colors.badSoft,
  },
  errorText: { fontSize: font.small, color: colors.bad },
  tabs: { paddingHorizontal: 4, paddingVertical: 4 },
});

export default createScreen(YinXiangJsonControl, YinXiangJsonControlView);
