/** The settings for the clock's photo album, animation and fonts. */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { BackArrow, HeaderBand } from '../../../navigation/ScreenHeader';
import { WebPage, type WebPageHandle } from '../../../platform/display/WebPage';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { ChoiceDialog } from '../../../widgets/overlay/ChoiceDialog';
import { Overlay } from '../../../widgets/overlay/Overlay';
import { Card, CardHeader, Page, Row } from '../../../widgets/Page';
import { TapGuardedRow } from '../../../widgets/TapGuardedRows';
import { colors, cardPadding, gutter } from '../../../widgets/theme';
import { useRecentlyMoved } from '../../../widgets/useRecentlyMoved';
import { BusyOverlayView } from '../../kit/link/BusyOverlayView';
import { WhileOnline } from '../../kit/page/OfflineView';
import { AlbumCard } from './AlbumCard';
import { FontCard, TransferDialog } from './FontCard';
import { Theme } from './Theme';

interface Props {
  screen: Theme;
}

const ThemeView = ({ screen }: Props) => (
  <Page>
    <WhileOnline isOnline={screen.link.state.zaiXian}>
      <Cards screen={screen} />
    </WhileOnline>
    <TransferDialog fonts={screen.fonts} />
    <AnimationEditor screen={screen} />
    <BusyOverlayView busy={screen.link.busy} />
  </Page>
);

/**
 * All cards of the page. The number of slots in the album depends on the clock. When the clock reports it, everything
 * below the album moves, so the cards ignore taps for a moment. For `useRecentlyMoved`, they are a single item, whose
 * column is the number of slots. So this item "moves" whenever the number changes.
 */
const Cards = observer(({ screen }: Props) => {
  const slotCount = screen.state.album?.slots.length ?? 0;
  const recentlyMoved = useRecentlyMoved([{ id: 'cards', top: 0, column: slotCount }], 1);
  return (
    <TapGuardedRow ignoresTaps={recentlyMoved.size > 0} style={styles.cards}>
      <AlbumCard screen={screen} />
      <AnimationCard screen={screen} />
      <FontCard fonts={screen.fonts} />
    </TapGuardedRow>
  );
});

const AnimationCard = observer(({ screen }: Props) => {
  const { state } = screen;
  const close = () => (state.openChoice = undefined);
  const isReported = state.gifData.length > 0;
  return (
    <Card>
      <CardHeader title="GIF" />
      <Row
        label={t('WEATHER选择动画')}
        value={isReported ? state.gifData[state.gifIndex ?? -1] || t('WEATHER无') : '--'}
        onPress={() => (state.openChoice = 'animation')}
        last
        testID="animation"
      />
      <Button
        text={t('WEATHER上传')}
        icon="upload"
        tone="quiet"
        onPress={() => (state.gifExpand = true)}
        style={styles.upload}
      />
      <ChoiceDialog
        visible={state.openChoice === 'animation'}
        title={t('WEATHER选择动画')}
        choices={state.gifData.map((name, value) => ({ label: `${value + 1}. ${name || t('WEATHER无')}`, value }))}
        selected={state.gifIndex}
        onChoice={slot => screen.setAnimation(slot)}
        onClose={close}
        onBackKey={close}
      />
    </Card>
  );
});

/**
 * The manufacturer's web page for uploading animations. The page is loaded over HTTPS but sends plain HTTP requests to
 * the clock, so it needs `mixedContentMode`.
 */
const AnimationEditor = observer(({ screen }: Props) => {
  const page = useRef<WebPageHandle>(null);
  const close = () => (screen.state.gifExpand = false);
  const onLoadEnd = () => {
    try {
      page.current?.injectJavaScript(screen.createEditorScript());
    } catch {
      console.log('could not run the script in the animation editor');
    }
  };
  return (
    <Overlay visible={screen.state.gifExpand} onBackKey={close}>
      <View role="dialog" aria-label={t('WEATHER上传GIF')} style={styles.editor}>
        <HeaderBand title={t('WEATHER上传GIF')} left={<BackArrow onPress={close} />} />
        <WebPage
          ref={page}
          source={screen.editorPage}
          scrollEnabled={false}
          mixedContentMode="always"
          onLoadEnd={onLoadEnd}
          onMessage={({ data }) => screen.onEditorMessage(data)}
        />
      </View>
    </Overlay>
  );
});

export default createScreen(Theme, ThemeView);

const styles = StyleSheet.create({
  cards: { gap: gutter },
  upload: { marginBottom: cardPadding },
  editor: { flex: 1, backgroundColor: colors.page },
});
