/** Replaces a device's controls while the device is offline. */
import type { ReactNode } from 'react';
import { StyleSheet } from 'react-native';

import { t } from '../../../shell/i18n';
import { Card } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { DelayedFadeIn } from '../../../widgets/DelayedFadeIn';
import { LoadingIndicator } from '../lists/PagedListView';
import { useHasReplyTimedOut } from './useHasReplyTimedOut';

interface OfflineViewProps {
  title?: string;
  /**
   * `false` until the app knows whether the device is online. Until then, or until a timeout, a loading indicator is
   * shown.
   */
  isStatusKnown?: boolean;
}

export const OfflineView = ({ title, isStatusKnown = true }: OfflineViewProps) => {
  const hasTimedOut = useHasReplyTimedOut();
  return (
    <DelayedFadeIn delay={500}>
      {isStatusKnown || hasTimedOut ? (
        <Card title={title} style={styles.card}>
          <Icon name="wifiOff" size={64} color={colors.faint} />
          <Text style={styles.text}>{t('SC100089')}</Text>
        </Card>
      ) : (
        <LoadingIndicator />
      )}
    </DelayedFadeIn>
  );
};

interface WhileOnlineProps {
  /** `undefined` until the app knows whether the device is online. */
  isOnline: boolean | undefined;
  title?: string;
  children: ReactNode;
}

/** Shows the controls (`children`) while the device is online, and `OfflineView` otherwise. */
export const WhileOnline = ({ isOnline, title, children }: WhileOnlineProps) =>
  isOnline ? children : <OfflineView title={title} isStatusKnown={isOnline !== undefined} />;

/** Like `OfflineView`, but without a card of its own, for use inside a card or on an empty screen. */
export const OfflineNote = () => (
  <DelayedFadeIn delay={500} style={styles.note}>
    <Icon name="wifiOff" size={48} color={colors.faint} />
    <Text style={styles.text}>{t('SC100089')}</Text>
  </DelayedFadeIn>
);

const styles = StyleSheet.create({
  card: { alignItems: 'center', gap: 16, paddingVertical: 48 },
  note: { alignItems: 'center', gap: 12, paddingVertical: 24 },
  text: { fontSize: font.text, lineHeight: 22, textAlign: 'center', color: colors.quiet, maxWidth: 260 },
});
