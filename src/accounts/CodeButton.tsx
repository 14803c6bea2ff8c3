/** The button that asks for a verification code, and counts the seconds until it may do so again. */
import { observer } from 'mobx-react-lite';
import { StyleSheet } from 'react-native';

import { t } from '../shell/i18n';
import { Text } from '../widgets/Text';
import { colors } from '../widgets/theme';
import { Touch } from '../widgets/Touch';
import type { VerificationCode } from './VerificationCode';

export const CodeButton = observer(({ code, onPress }: { code: VerificationCode; onPress: () => void }) => {
  const { sendMsg, time } = code.state;
  return (
    <Touch onPress={() => sendMsg || onPress()} style={styles.button} testID="code-button">
      <Text numberOfLines={2} style={[styles.text, sendMsg && styles.counting]}>
        {sendMsg ? `${time}s${t('ZHUCE重新发送')}` : t('S0000032').trim()}
      </Text>
    </Touch>
  );
});

const styles = StyleSheet.create({
  // As wide as its longest text, so that nothing moves while it counts.
  button: { width: 104, minHeight: 44, justifyContent: 'center', alignItems: 'flex-end' },
  text: { color: colors.accent, fontSize: 13, lineHeight: 17, fontWeight: '600', textAlign: 'right' },
  counting: { color: colors.quiet, fontWeight: '400' },
});
