/** Stands where a device's controls are while it is offline. */
import { useEffect, useState } from 'react';
import { Animated, StyleSheet } from 'react-native';

import { nativeDriver } from '../../platform/animation';
import { t } from '../../shell/i18n';
import { Card } from '../../widgets/Page';
import { Picture } from '../../widgets/Picture';
import { Text } from '../../widgets/Text';
import { colors } from '../../widgets/theme';

/** Appears after a moment: a page opens before its device has said that it is there. */
export function OfflineView() {
  const [opacity] = useState(() => new Animated.Value(0));
  useEffect(() => {
    Animated.timing(opacity, { toValue: 1, delay: 500, duration: 250, useNativeDriver: nativeDriver }).start();
  }, [opacity]);
  return (
    <Animated.View style={{ opacity }}>
      <Card style={styles.card}>
        <Picture name="wifiOff" size={96} color={colors.line} />
        <Text style={styles.text}>{t('SC100089')}</Text>
      </Card>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  card: { alignItems: 'center', gap: 16, paddingVertical: 48 },
  text: { fontSize: 15, lineHeight: 22, textAlign: 'center', color: colors.quiet, maxWidth: 260 },
});
