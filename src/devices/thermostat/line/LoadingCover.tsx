/** Hides a device's page until the device has spoken. */
import { observer } from 'mobx-react-lite';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Overlay } from '../../../widgets/overlay/Overlay';
import { Text } from '../../../widgets/Text';
import { colors } from '../../../widgets/theme';
import { Appear } from '../../../widgets/Appear';
import type { Loading } from './Loading';

export const LoadingCover = observer(({ loading }: { loading: Loading }) => (
  <Overlay visible={loading.state.jiaZaiZhong} layer="cover">
    <Appear after={250} style={styles.fill}>
      <View role="status" style={[styles.fill, styles.cover]} testID="loading">
        <ActivityIndicator color={colors.accent} />
        <Text style={styles.text}>{t('INDEXWENDU01数据加载中')}...</Text>
      </View>
    </Appear>
  </Overlay>
));

const styles = StyleSheet.create({
  fill: { flex: 1 },
  cover: { alignItems: 'center', justifyContent: 'center', gap: 12, backgroundColor: colors.page },
  text: { color: colors.quiet },
});
