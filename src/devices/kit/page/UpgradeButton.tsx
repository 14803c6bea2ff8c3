/** Beside the version of a Wi-Fi module that has a newer one. Not every page covers itself while the command is under way. */
import { StyleSheet } from 'react-native';

import { t } from '../../../shell/i18n';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { useOnce } from '../../../widgets/useOnce';

export const UpgradeButton = ({ onPress }: { onPress: () => void }) => (
  <Touch onPress={useOnce(onPress).press} reach={10} style={styles.button} testID="upgrade">
    <Text style={styles.text}>{t('SC1000159')}</Text>
  </Touch>
);

const styles = StyleSheet.create({
  button: { backgroundColor: colors.accentSoft, borderRadius: 14, paddingHorizontal: 14, paddingVertical: 6 },
  text: { fontSize: font.small, fontWeight: '600', color: colors.accentDeep },
});
