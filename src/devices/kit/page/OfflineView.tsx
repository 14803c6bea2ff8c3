/** Stands where a device's controls are while it is offline. */
import type { ReactNode } from 'react';
import { StyleSheet } from 'react-native';

import { t } from '../../../shell/i18n';
import { Card } from '../../../widgets/Page';
import { Picture } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Appear } from '../../../widgets/Appear';
import { DataLoading } from '../lists/GrowingListView';
import { useIsLate } from './useIsLate';

interface OfflineViewProps {
  title?: string;
  /** False until somebody has said whether the device is there. A page opens before that; one without a line never hears. */
  isTold?: boolean;
}

export const OfflineView = ({ title, isTold = true }: OfflineViewProps) => {
  const isLate = useIsLate();
  return (
    <Appear after={500}>
      {isTold || isLate ? (
        <Card title={title} style={styles.card}>
          <Picture name="wifiOff" size={64} color={colors.faint} />
          <Text style={styles.text}>{t('SC100089')}</Text>
        </Card>
      ) : (
        <DataLoading />
      )}
    </Appear>
  );
};

interface WhileOnlineProps {
  online: boolean | undefined;
  title?: string;
  children: ReactNode;
}

/** The controls, or that in their place. */
export const WhileOnline = ({ online, title, children }: WhileOnlineProps) =>
  online ? children : <OfflineView title={title} isTold={online !== undefined} />;

/** The same within a card that has more to show. */
export const OfflineNote = () => (
  <Appear after={500} style={styles.note}>
    <Picture name="wifiOff" size={48} color={colors.faint} />
    <Text style={styles.text}>{t('SC100089')}</Text>
  </Appear>
);

const styles = StyleSheet.create({
  card: { alignItems: 'center', gap: 16, paddingVertical: 48 },
  note: { alignItems: 'center', gap: 12, paddingVertical: 24 },
  text: { fontSize: font.text, lineHeight: 22, textAlign: 'center', color: colors.quiet, maxWidth: 260 },
});
