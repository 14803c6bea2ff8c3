/** All that a page shows until its device has answered; and after a while, that it does not. */
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Text } from '../../../widgets/Text';
import { colors } from '../../../widgets/theme';
import { OfflineNote } from './OfflineView';
import { useHasTimedOut } from './useHasTimedOut';

export const WaitingForDevice = ({
  text = ` ${t('加载中')}`,
  neverTimesOut,
}: {
  text?: string;
  neverTimesOut?: true;
}) => (
  <View role="status" style={styles.page} testID="waiting">
    {useHasTimedOut() && !neverTimesOut ? (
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
