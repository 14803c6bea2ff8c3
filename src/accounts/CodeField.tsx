/** The row of a card in which a verification code is typed, with the button that has one sent. */
import { t } from '../shell/i18n';
import { Field, type FieldProps } from '../widgets/Field';
import { CodeButton } from './CodeButton';
import type { VerificationCode } from './VerificationCode';

interface CodeFieldProps extends Omit<FieldProps, 'label'> {
  code: VerificationCode;
  onSend: () => void;
}

export const CodeField = ({ code, onSend, ...rest }: CodeFieldProps) => (
  <Field
    bare
    inCard
    last
    label={t('S0000017')}
    placeholder={t('S0000017')}
    keyboardType="number-pad"
    autoComplete="one-time-code"
    maxLength={6}
    behind={<CodeButton code={code} onPress={onSend} />}
    // Its hint is longer than a code.
    style={rest.value ? null : { fontSize: 13 }}
    {...rest}
  />
);
