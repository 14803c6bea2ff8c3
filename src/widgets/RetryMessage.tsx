/** Shown in place of a list that could not be loaded. The user taps it to try again. */
import { StyleSheet } from 'react-native';

import { t } from '../shell/i18n';
import { Text } from './Text';
import { colors, font } from './theme';
import { Touch } from './Touch';

export const RetryMessage = ({ onRetry }: { onRetry?: () => void }) => (
  <Touch onPress={onRetry} style={styles.retry} testID="list-retry">
    <Text style={styles.text}>{t('WODESHEBEI网络错误点击重试')}</Text>
  </Touch>
);

const styles = StyleSheet.create({
  retry: { minHeight: 120, alignItems: 'center', justifyContent: 'center', padding: 24 },
  text: { fontSize: font.text, textAlign: 'center', color: colors.quiet, textDecorationLine: 'underline' },
});
