/** Draws the speaker that speaks JSON: the player, and three tabs below it. */
import { observer } from 'mobx-react-lite';
import { useCallback } from 'react';
import { StyleSheet, View } from 'react-native';

import { asScreen } from '../../../navigation/asScreen';
import { t } from '../../../shell/i18n';
import { Card, Page } from '../../../widgets/Page';
import { Segments } from '../../../widgets/entry/Segments';
import { Text } from '../../../widgets/Text';
import { colors, font, radius, space } from '../../../widgets/theme';
import { EffectCard, LoopCard, SourceCard } from '../cards/ChipCards';
import { EqualizerSheet } from '../cards/EqualizerSheet';
import { Connecting, SpeakerCard, Unreachable } from '../cards/LinkCards';
import { PlayerCard, VolumeSlider } from '../cards/PlayerCard';
import { SettingsCard } from '../cards/SettingsCard';
import { EqualizerRow, TracksRow } from '../cards/SheetRows';
import { TrackSheet } from '../cards/TrackSheet';
import { EFFECT_OPTIONS, LOOP_OPTIONS, type Option, SOURCE_OPTIONS } from '../options';
import type { Track } from './messages';
import { type Tab, YinXiangJsonControl } from './YinXiangJsonControl';

interface Props {
  screen: YinXiangJsonControl;
}

function labelOf(options: readonly Option[], chosen: string): string {
  const option = options.find(({ value }) => value === chosen);
  return option ? t(option.labelKey) : '';
}

const chips = (chosen: string, choose: (value: string) => void) => ({
  isMarked: ({ value }: Option) => value === chosen,
  onChoice: ({ value }: Option) => choose(value),
});

const Player = observer(({ screen }: Props) => {
  const { currentTrack, source, loop, effect, playing, volume } = screen.state;
  const modes = [labelOf(LOOP_OPTIONS, loop), labelOf(EFFECT_OPTIONS, effect)];
  return (
    <PlayerCard
      now={{
        track: currentTrack?.name || '—',
        source: labelOf(SOURCE_OPTIONS, source) || '—',
        modes: modes.filter(Boolean).join(' · '),
      }}
      playing={playing}
      onPrevious={() => screen.skip('prev')}
      onPlay={() => screen.togglePlay()}
      onNext={() => screen.skip('next')}
    >
      <VolumeSlider
        volume={volume}
        onSlidingStart={() => screen.grabVolume()}
        onSlidingComplete={to => screen.setVolume(to)}
        onSlidingCancel={() => screen.letVolumeGo()}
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
    <SourceCard {...chips(screen.state.source, value => screen.setSource(value))} />
    {screen.state.source === 'usb' ? <TracksCard screen={screen} /> : null}
  </>
));

const EffectTab = observer(({ screen }: Props) => (
  <>
    <LoopCard {...chips(screen.state.loop, value => screen.setLoop(value))} />
    <EffectCard {...chips(screen.state.effect, value => screen.setEffect(value))} custom />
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
    stopsAtLimit
  />
));

const tabs = {
  play: { label: 'SC1000277', Content: PlayTab },
  effect: { label: 'SC1000289', Content: EffectTab },
  settings: { label: 'KAIJIBANG设置', Content: SettingsTab },
} as const;

const Sheets = observer(({ screen }: Props) => {
  const { sheet, tracks, currentTrack, trackLoading, trackHasMore } = screen.state;
  const play = useCallback((track: Track) => screen.playTrack(track), [screen]);
  return (
    <>
      <TrackSheet
        visible={sheet === 'tracks'}
        tracks={tracks}
        playingId={currentTrack?.id}
        loading={trackLoading}
        more={trackHasMore ? t('LANYA获取更多') : undefined}
        onTrack={play}
        onMore={() => screen.moreTracks()}
        onRefresh={() => screen.refreshTracks()}
        onClose={() => (screen.state.sheet = '')}
      />
      <EqualizerSheet
        visible={sheet === 'eq'}
        gains={Object.values(screen.gains.shown)}
        onBand={(band, gain) => screen.setBand(band, gain)}
        onReset={() => screen.resetEq()}
        onClose={() => (screen.state.sheet = '')}
      />
    </>
  );
});

function YinXiangJsonControlView({ screen }: Props) {
  const { state } = screen;
  if (state.connecting) return <Connecting />;
  if (!state.connected) return <Unreachable onReconnect={() => void screen.connect()} />;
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
        <Segments
          tight
          label={t('L0000013')}
          choices={Object.entries(tabs).map(([tab, { label }]) => ({
            label: t(label),
            value: tab as Tab,
            testID: `tab-${tab}`,
          }))}
          marked={state.tab}
          onChoice={tab => (state.tab = tab)}
        />
      </Card>
      <Content screen={screen} />
      <Sheets screen={screen} />
    </Page>
  );
}

const styles = StyleSheet.create({
  error: { paddingHorizontal: space, paddingVertical: 10, borderRadius: radius.field, backgroundColor: colors.badSoft },
  errorText: { fontSize: font.small, color: colors.bad },
  tabs: { paddingHorizontal: 4, paddingVertical: 4 },
});

export default asScreen(YinXiangJsonControl, YinXiangJsonControlView);
