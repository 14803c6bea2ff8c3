/** Fills a screen until its device replies. After a timeout it says that the device is offline. */
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Text } from '../../../widgets/Text';
import { colors } from '../../../widgets/theme';
import { OfflineNote } from './OfflineView';
import { useHasReplyTimedOut } from './useHasReplyTimedOut';

export const WaitingForDevice = ({
  text = ` ${t('加载中')}`,
  neverTimesOut,
}: {
  text?: string;
  neverTimesOut?: true;
}) => (
  <View role="status" style={styles.page} testID="waiting">
    {useHasReplyTimedOut() && !neverTimesOut ? (
      <OfflineNote />
    ) : (
      <>
        <ActivityIndicator size="large" color={colors.accent} />
        <Text style={styles.text}>{text}</Text>
      </>
    )}
  </View>
);

const styles = StyleSheet.create({
  page: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 12, backgroundColor: colors.page },
  text: { color: colors.quiet },
});
