/**
 * The root component: the start-up screen, then the navigation tree. `OverlayHost` shows dialogs and toasts above both.
 */
import { observer } from 'mobx-react-lite';
import { StatusBar } from 'expo-status-bar';
import { KeyboardAvoidingView, StyleSheet, View } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';

import { getScreenLoader } from './firstScreens';
import { LazyScreen } from './navigation/LazyScreen';
import { clipStyle } from './platform/display/clipStyle';
import { t } from './shell/i18n';
import { appStart, loadNavigation } from './start';
import { usePageSize, maxPageWidth } from './widgets/usePageSize';
import { OverlayHost } from './widgets/overlay/OverlayHost';
import { Text } from './widgets/Text';
import { colors, font } from './widgets/theme';
import { Touch } from './widgets/Touch';
import { VelmoraxLoading } from './widgets/brand/VelmoraxLoading';

export const App = observer(() => {
  const { bootCover, isNetworkMissing, requestFail, signedIn, loginEpoch } = appStart.state;
  const startUpScreen = (
    <View style={styles.cover} testID="boot-cover">
      <VelmoraxLoading />
      {isNetworkMissing ? <Text style={styles.networkMissing}>{t('网络错误')}</Text> : null}
    </View>
  );
  const renderContent = () => {
    if (bootCover) return startUpScreen;
    if (requestFail)
      return (
        <Touch onPress={() => appStart.retry()} style={styles.cover} testID="start-retry">
          <Text numberOfLines={1} style={styles.failed}>
            {t('WODESHEBEI网络错误点击重试')}
          </Text>
        </Touch>
      );
    const isLoginUnknown = signedIn === '999';
    if (isLoginUnknown) return startUpScreen;
    return <LazyScreen key={`${signedIn}_${loginEpoch}`} load={loadNavigation} props={{ getScreenLoader }} />;
  };
  // In a window that is wider than the page (`left` isn't 0), there is a light area on both sides of the page. The
  // status bar is then above this area.
  const { left } = usePageSize();
  return (
    <SafeAreaProvider>
      <StatusBar style={bootCover || left ? 'dark' : 'light'} />
      {/* Makes the whole app smaller while the keyboard is open, so that no button is behind the keyboard. */}
      <KeyboardAvoidingView behavior="padding" style={styles.ground}>
        <View style={[styles.column, clipStyle]} testID="column">
          <OverlayHost>{renderContent()}</OverlayHost>
        </View>
      </KeyboardAvoidingView>
    </SafeAreaProvider>
  );
});

const styles = StyleSheet.create({
  ground: { flex: 1, alignItems: 'center', backgroundColor: colors.besidePage },
  column: { flex: 1, width: '100%', maxWidth: maxPageWidth, backgroundColor: colors.card },
  cover: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: colors.card },
  // Below the loading animation, without moving it.
  networkMissing: { position: 'absolute', top: '50%', marginTop: 48, fontSize: font.text, color: colors.quiet },
  failed: { fontSize: font.text, color: colors.quiet, textDecorationLine: 'underline' },
});
