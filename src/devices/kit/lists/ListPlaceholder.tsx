/** Stands where a list's rows would: while they come, when they were lost on the way, and where there are none. */
import { StyleSheet } from 'react-native';

import { t } from '../../../shell/i18n';
import { EmptyState } from '../../../widgets/EmptyState';
import type { IconName } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { FadeIn } from '../../../widgets/FadeIn';
import { LoadingIndicator } from './PagedListView';

export interface ListPlaceholderProps {
  /** Nothing until it has been told: only then is an empty one known to be empty. */
  list: readonly unknown[] | undefined;
  /** The last request for it brought nothing. Not for a list that goes on asking by itself below another one. */
  isLost?: boolean;
  onRetry?: () => void;
  icon?: IconName;
  /** Of an empty list. */
  emptyTexts?: readonly string[];
}

export function ListPlaceholder({ list, isLost, onRetry, icon = 'warning', emptyTexts }: ListPlaceholderProps) {
  // Also above an older list, which may no longer be so.
  if (isLost)
    return (
      <Touch onPress={onRetry} style={styles.retry} testID="list-retry">
        <Text style={styles.text}>{t('WODESHEBEI网络错误点击重试')}</Text>
      </Touch>
    );
  if (list) return list.length || !emptyTexts ? null : <EmptyState icon={icon} lines={emptyTexts} />;
  return (
    <FadeIn delay={500}>
      <LoadingIndicator />
    </FadeIn>
  );
}

const styles = StyleSheet.create({
  retry: { minHeight: 120, alignItems: 'center', justifyContent: 'center', padding: 24 },
  text: { fontSize: font.text, textAlign: 'center', color: colors.quiet, textDecorationLine: 'underline' },
});
