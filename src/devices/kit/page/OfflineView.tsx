/** Stands where a device's controls are while it is offline. */
import type { ReactNode } from 'react';
import { StyleSheet } from 'react-native';

import { t } from '../../../shell/i18n';
import { Card } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { FadeIn } from '../../../widgets/FadeIn';
import { LoadingIndicator } from '../lists/PagedListView';
import { useHasTimedOut } from './useHasTimedOut';

interface OfflineViewProps {
  title?: string;
  /** False until somebody has said whether the device is there. A page opens before that; one without a line never hears. */
  isStatusKnown?: boolean;
}

export const OfflineView = ({ title, isStatusKnown = true }: OfflineViewProps) => {
  const hasTimedOut = useHasTimedOut();
  return (
    <FadeIn delay={500}>
      {isStatusKnown || hasTimedOut ? (
        <Card title={title} style={styles.card}>
          <Icon name="wifiOff" size={64} color={colors.faint} />
          <Text style={styles.text}>{t('SC100089')}</Text>
        </Card>
      ) : (
        <LoadingIndicator />
      )}
    </FadeIn>
  );
};

interface WhileOnlineProps {
  isOnline: boolean | undefined;
  title?: string;
  children: ReactNode;
}

/** The controls, or that in their place. */
export const WhileOnline = ({ isOnline, title, children }: WhileOnlineProps) =>
  isOnline ? children : <OfflineView title={title} isStatusKnown={isOnline !== undefined} />;

/** The same within a card that has more to show. */
export const OfflineNote = () => (
  <FadeIn delay={500} style={styles.note}>
    <Icon name="wifiOff" size={48} color={colors.faint} />
    <Text style={styles.text}>{t('SC100089')}</Text>
  </FadeIn>
);

const styles = StyleSheet.create({
  card: { alignItems: 'center', gap: 16, paddingVertical: 48 },
  note: { alignItems: 'center', gap: 12, paddingVertical: 24 },
  text: { fontSize: font.text, lineHeight: 22, textAlign: 'center', color: colors.quiet, maxWidth: 260 },
});
