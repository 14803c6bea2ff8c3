/** The view of the wizard for registration and password recovery. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { Button } from '../../widgets/buttons/Button';
import { Field } from '../../widgets/entry/Field';
import { Card, Page } from '../../widgets/Page';
import { Icon } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { mobileDialCode } from '../account';
import { AccountField } from '../forms/AccountField';
import { VerificationCodeField } from '../forms/VerificationCodeField';
import { CountryField } from '../forms/CountryField';
import { useReturnKeyNavigation } from '../forms/useReturnKeyNavigation';
import { IconHeading } from '../IconHeading';
import { TextLink } from '../forms/TextLink';
import { PasswordRecovery, Registration, type Wizard } from './Wizard';

interface StepProps {
  screen: Wizard;
}

const WizardView = ({ screen }: StepProps) => {
  const { step } = screen.state;
  if (step === 'country') return <CountryStep screen={screen} />;
  if (step === 'account') return <AccountStep screen={screen} />;
  return <PasswordStep screen={screen} />;
};

interface StepPageProps extends StepProps {
  buttonText: string;
  onPress: () => void;
  children: ReactNode;
}

/** The layout of the first two steps. */
const StepPage = ({ screen: { kind, navigation }, buttonText, onPress, children }: StepPageProps) => (
  <Page
    footer={
      <>
        <Button text={buttonText} onPress={onPress} />
        {kind.loginLinkText ? (
          <TextLink text={t(kind.loginLinkText)} onPress={() => navigation.close()} style={styles.middle} />
        ) : null}
      </>
    }
  >
    <IconHeading icon={kind.icon} title={t(kind.title)} />
    {children}
  </Page>
);

const CountryStep = ({ screen }: StepProps) => (
  <StepPage screen={screen} buttonText={t('ZHUCE下一步')} onPress={() => (screen.state.step = 'account')}>
    <Card>
      <CountryField last state={screen.state} />
    </Card>
    {screen.kind.countryHint ? <Text style={styles.hint}>{t(screen.kind.countryHint)}</Text> : null}
  </StepPage>
);

const AccountStep = observer(({ screen }: StepProps) => {
  const { state } = screen;
  const isPhoneNumber = state.textQuHaoInputValue === mobileDialCode;
  return (
    <StepPage screen={screen} buttonText={t('S0000032')} onPress={() => void screen.checkAccountAndSendCode()}>
      <Card>
        <AccountField
          autoFocus
          last
          isPhoneNumber={isPhoneNumber}
          label={t(isPhoneNumber ? 'S0000026' : 'SC1000204')}
          value={state.phonePad}
          onChangeText={text => (state.phonePad = text)}
          returnKeyType="send"
          // Keep the keyboard open, so that the user can correct an invalid account.
          blurOnSubmit={false}
          onSubmitEditing={() => void screen.checkAccountAndSendCode()}
        />
      </Card>
    </StepPage>
  );
});

const PasswordStep = observer(({ screen }: StepProps) => {
  const { state, kind, code } = screen;
  const fieldProps = useReturnKeyNavigation(2, () => void screen.submit());
  const isHintUrgent = !code.state.sendMsg && !state.msgCode;
  const dialCode = state.textQuHaoInputValue;
  return (
    <Page footer={<Button text={t(kind.submitText)} onPress={() => void screen.submit()} />}>
      <View style={styles.sent}>
        <Text style={styles.middle}>{t('ZHUCE验证码发送')}</Text>
        <Text style={styles.account}>
          {dialCode === mobileDialCode ? `${dialCode} ${screen.account}` : screen.account}
        </Text>
      </View>
      <Card>
        <VerificationCodeField
          autoFocus
          code={code}
          onSend={() => screen.resendCode()}
          value={state.msgCode}
          onChangeText={text => (state.msgCode = text)}
          {...fieldProps(0)}
        />
      </Card>
      <View style={styles.delay}>
        {isHintUrgent ? <Icon name="warning" size={16} color={colors.accent} /> : null}
        <Text style={[styles.hint, isHintUrgent && styles.urgent]}>{t('ZHUCE验证码提示')}</Text>
      </View>
      <Card>
        <Field
          inCard
          secret
          icon="lock"
          label={t(kind.passwordHint)}
          value={state.password}
          onChangeText={text => (state.password = text)}
          autoComplete="new-password"
          {...fieldProps(1)}
        />
        <Field
          inCard
          last
          secret
          icon="lock"
          label={t('SC1000208')}
          value={state.querenPassword}
          onChangeText={text => (state.querenPassword = text)}
          autoComplete="new-password"
          {...fieldProps(2)}
        />
      </Card>
    </Page>
  );
});

export const RegistrationScreen = createScreen(Registration, WizardView);
export const PasswordRecoveryScreen = createScreen(PasswordRecovery, WizardView);

const styles = StyleSheet.create({
  middle: { color: colors.quiet, textAlign: 'center' },
  hint: { flexShrink: 1, color: colors.quiet, fontSize: font.small, lineHeight: 20, marginHorizontal: 4 },
  urgent: { color: colors.accentDeep },
  sent: { gap: 4, marginVertical: 8 },
  account: { fontSize: font.title, fontWeight: '600', textAlign: 'center' },
  delay: { flexDirection: 'row', gap: 2, marginTop: -8 },
});
