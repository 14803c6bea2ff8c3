/**
 * A button that upgrades the firmware of a Wi-Fi module. During the upgrade, a text replaces the button, because not
 * every screen shows an overlay.
 */
import { observer } from 'mobx-react-lite';
import { StyleSheet } from 'react-native';

import { t } from '../../../shell/i18n';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { useDoubleTapGuard } from '../../../widgets/useDoubleTapGuard';
import type { Upgrade } from '../firmware/Upgrade';

interface UpgradableScreen {
  upgrade: Upgrade;
  /** Upgrades the firmware of the Wi-Fi module. */
  guJianShengJi(): void;
}

export const UpgradeButton = observer(({ screen }: { screen: UpgradableScreen }) => {
  const { press } = useDoubleTapGuard(() => screen.guJianShengJi());
  return screen.upgrade.state.isInProgress ? (
    <Text style={styles.progressText} testID="upgrade">
      {t('SC1000160')}
    </Text>
  ) : (
    <Touch onPress={press} hitSlop={10} style={styles.button} testID="upgrade">
      <Text style={styles.text}>{t('SC1000159')}</Text>
    </Touch>
  );
});

const styles = StyleSheet.create({
  button: { backgroundColor: colors.accentSoft, borderRadius: 14, paddingHorizontal: 14, paddingVertical: 6 },
  text: { fontSize: font.small, fontWeight: '600', color: colors.accentDeep },
  progressText: { fontSize: font.small, color: colors.quiet },
});
