/** A form field for a verification code, with the button that requests the code. */
import { observer } from 'mobx-react-lite';
import { StyleSheet } from 'react-native';

import { t } from '../../shell/i18n';
import { Field, type FieldProps } from '../../widgets/entry/Field';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import type { VerificationCode } from './VerificationCode';

interface VerificationCodeFieldProps extends Omit<FieldProps, 'label'> {
  code: VerificationCode;
  onSend: () => void;
}

export const VerificationCodeField = ({ code, onSend, ...rest }: VerificationCodeFieldProps) => (
  <Field
    inCard
    last
    label={t('S0000017')}
    keyboardType="number-pad"
    autoComplete="one-time-code"
    maxLength={6}
    suffix={<SendCodeButton code={code} onPress={onSend} />}
    {...rest}
  />
);

/** Shows a countdown after a code was requested, and ignores taps until the countdown ends. */
const SendCodeButton = observer(({ code, onPress }: { code: VerificationCode; onPress: () => void }) => {
  const { sendMsg, time } = code.state;
  const handlePress = () => {
    if (!sendMsg) onPress();
  };
  return (
    <Touch onPress={handlePress} keepsKeyboard style={styles.button} testID="code-button">
      <Text numberOfLines={2} style={[styles.text, sendMsg && styles.counting]}>
        {sendMsg ? `${time}s${t('ZHUCE重新发送')}` : t('S0000032').trim()}
      </Text>
    </Touch>
  );
});

const styles = StyleSheet.create({
  // The width fits the longest text, so that the layout doesn't change during the countdown.
  button: { width: 140, minHeight: 44, justifyContent: 'center', alignItems: 'flex-end' },
  text: { color: colors.accentDeep, fontSize: font.small, lineHeight: 17, fontWeight: '600', textAlign: 'right' },
  counting: { color: colors.quiet, fontWeight: '400' },
});
