/** Stands where a device's controls are while it is offline. */
import { StyleSheet } from 'react-native';

import { t } from '../../../shell/i18n';
import { Card } from '../../../widgets/Page';
import { Picture } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Appear } from '../../../widgets/Appear';

/** A page opens before its device has said that it is there. */
export const OfflineView = ({ title }: { title?: string }) => (
  <Appear after={500}>
    <Card title={title} style={styles.card}>
      <Picture name="wifiOff" size={64} color={colors.faint} />
      <Text style={styles.text}>{t('SC100089')}</Text>
    </Card>
  </Appear>
);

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
