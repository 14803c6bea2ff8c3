/** Full-screen web pages of the manufacturer. They have no header: the user goes back with the phone's back key. */
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { settings } from '../../shell/settings';
import { ReliableWebView } from '../../widgets/web/ReliableWebView';
import { colors } from '../../widgets/theme';
import { DarkStatusBar } from '../DarkStatusBar';

const createManufacturerPage = (uri: string, scrollEnabled: boolean) =>
  function ManufacturerPage() {
    const { top } = useSafeAreaInsets();
    return (
      <View style={[styles.window, { paddingTop: top }]}>
        <DarkStatusBar />
        <ReliableWebView uri={uri} scrollEnabled={scrollEnabled} javaScriptEnabled />
      </View>
    );
  };

/** `scrollEnabled` is false, because this web page scrolls its own content. */
export const ProductManual = createManufacturerPage(settings.productManualPage, false);
export const ShortVideos = createManufacturerPage(settings.shortVideoPage, true);

const styles = StyleSheet.create({ window: { flex: 1, backgroundColor: colors.card } });
