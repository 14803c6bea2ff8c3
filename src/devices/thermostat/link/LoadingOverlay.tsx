/** Hides a device's screen behind a loading indicator until the device's first report. */
import { observer } from 'mobx-react-lite';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Overlay } from '../../../widgets/overlay/Overlay';
import { Text } from '../../../widgets/Text';
import { colors } from '../../../widgets/theme';
import { DelayedFadeIn } from '../../../widgets/DelayedFadeIn';
import type { Loading } from './Loading';

export const LoadingOverlay = observer(({ loading }: { loading: Loading }) => (
  <Overlay visible={loading.state.jiaZaiZhong} layer="waiting">
    <DelayedFadeIn delay={250} style={styles.fill}>
      <View role="status" style={[styles.fill, styles.overlay]} testID="loading">
        <ActivityIndicator color={colors.accent} />
        <Text style={styles.text}>{t('INDEXWENDU01数据加载中')}...</Text>
      </View>
    </DelayedFadeIn>
  </Overlay>
));

const styles = StyleSheet.create({
  fill: { flex: 1 },
  overlay: { alignItems: 'center', justifyContent: 'center', gap: 12, backgroundColor: colors.page },
  text: { color: colors.quiet },
});
