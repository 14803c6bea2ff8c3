/** Hides a device's page until the device has spoken. */
import { observer } from 'mobx-react-lite';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Overlay } from '../../../widgets/overlay/Overlay';
import { Text } from '../../../widgets/Text';
import { colors } from '../../../widgets/theme';
import { FadeIn } from '../../../widgets/FadeIn';
import type { Loading } from './Loading';

export const LoadingOverlay = observer(({ loading }: { loading: Loading }) => (
  <Overlay visible={loading.state.jiaZaiZhong} layer="cover">
    <FadeIn delay={250} style={styles.fill}>
      <View role="status" style={[styles.fill, styles.overlay]} testID="loading">
        <ActivityIndicator color={colors.accent} />
        <Text style={styles.text}>{t('INDEXWENDU01数据加载中')}...</Text>
      </View>
    </FadeIn>
  </Overlay>
));

const styles = StyleSheet.create({
  fill: { flex: 1 },
  overlay: { alignItems: 'center', justifyContent: 'center', gap: 12, backgroundColor: colors.page },
  text: { color: colors.quiet },
});
