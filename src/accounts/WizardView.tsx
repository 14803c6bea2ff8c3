/** Draws registration and password recovery, one step at a time. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { asScreen } from '../navigation/asScreen';
import { t } from '../shell/i18n';
import { Button } from '../widgets/Button';
import { WaitModal } from '../widgets/dialogs';
import { Field } from '../widgets/Field';
import { Card, Page } from '../widgets/Page';
import { Picture } from '../widgets/Picture';
import { Text } from '../widgets/Text';
import { colors } from '../widgets/theme';
import { Touch } from '../widgets/Touch';
import { numberCode } from './account';
import { CodeButton } from './CodeButton';
import { CountryRow } from './CountryRow';
import { useFieldOrder } from './fieldOrder';
import { Recovery, Registration, type Wizard } from './Wizard';

interface StepProps {
  screen: Wizard;
}

function WizardView({ screen }: StepProps) {
  const { state, kind } = screen;
  const Step = state.step === 1 ? CountryStep : state.step === 2 ? AccountStep : PasswordStep;
  return (
    <Page>
      {state.step < 3 ? (
        <Text role="heading" style={styles.title}>
          {t(kind.title)}
        </Text>
      ) : null}
      <Step screen={screen} />
      {kind.toLogin && state.step < 3 ? (
        <Touch role="link" onPress={() => screen.place.close()} style={styles.link}>
          <Text style={styles.linkText}>{t(kind.toLogin)}</Text>
        </Touch>
      ) : null}
      <WaitModal modalShow={state.waitModalShow} onClose={() => (state.waitModalShow = false)} />
    </Page>
  );
}

const CountryStep = ({ screen: { state, kind } }: StepProps) => (
  <>
    <Card>
      <CountryRow last state={state} />
    </Card>
    {kind.countryHint ? <Text style={styles.hint}>{t(kind.countryHint)}</Text> : null}
    <Button text={t('ZHUCE下一步')} onPress={() => (state.step = 2)} />
  </>
);

const AccountStep = observer(({ screen }: StepProps) => {
  const { state } = screen;
  const isNumber = state.textQuHaoInputValue === numberCode;
  return (
    <>
      <Field
        autoFocus
        label={t(isNumber ? 'S0000026' : 'SC1000204')}
        value={state.phonePad}
        onChangeText={text => (state.phonePad = text.trim())}
        keyboardType={isNumber ? 'number-pad' : 'email-address'}
        autoComplete={isNumber ? 'tel-national' : 'email'}
        returnKeyType="send"
        onSubmitEditing={() => void screen.sendFirstCode()}
      />
      <Button text={t('S0000032')} onPress={() => void screen.sendFirstCode()} />
    </>
  );
});

const PasswordStep = observer(({ screen }: StepProps) => {
  const { state, kind, code } = screen;
  const order = useFieldOrder(2, () => void screen.submit());
  const urgent = !code.state.sendMsg && !state.msgCode;
  const dialCode = state.textQuHaoInputValue;
  return (
    <>
      <View style={styles.sent}>
        <Text style={styles.quiet}>{t('ZHUCE验证码发送')}</Text>
        <Text style={styles.account}>{dialCode === numberCode ? `${dialCode} ${state.phonePad}` : state.phonePad}</Text>
      </View>
      <View style={styles.code}>
        <Field
          autoFocus
          label={t('S0000017')}
          value={state.msgCode}
          onChangeText={text => (state.msgCode = text)}
          keyboardType="number-pad"
          autoComplete="one-time-code"
          maxLength={6}
          behind={<CodeButton code={code} onPress={() => screen.sendAgain()} />}
          {...order(0)}
        />
        <View style={styles.delay}>
          {urgent ? <Picture name="warning" size={16} color={colors.accent} /> : null}
          <Text style={[styles.hint, urgent && styles.urgent]}>{t('ZHUCE验证码提示')}</Text>
        </View>
      </View>
      <Field
        secret
        label={t(kind.passwordHint)}
        value={state.password}
        onChangeText={text => (state.password = text)}
        autoComplete="new-password"
        {...order(1)}
      />
      <Field
        secret
        label={t('SC1000208')}
        value={state.querenPassword}
        onChangeText={text => (state.querenPassword = text)}
        autoComplete="new-password"
        {...order(2)}
      />
      <Button text={t(kind.submitText)} onPress={() => void screen.submit()} style={styles.submit} />
    </>
  );
});

export const RegistrationScreen = asScreen(Registration, WizardView);
export const RecoveryScreen = asScreen(Recovery, WizardView);

const styles = StyleSheet.create({
  title: { marginTop: 12, fontSize: 26, fontWeight: '700' },
  hint: { flex: 1, color: colors.quiet, fontSize: 13, lineHeight: 19 },
  urgent: { color: colors.accent },
  quiet: { color: colors.quiet },
  link: { minHeight: 44, alignItems: 'center', justifyContent: 'center' },
  linkText: { color: colors.quiet, fontSize: 14 },
  sent: { marginTop: 8, gap: 4 },
  account: { fontSize: 20, fontWeight: '600' },
  code: { gap: 8 },
  delay: { flexDirection: 'row', gap: 6, paddingHorizontal: 4 },
  submit: { marginTop: 8 },
});
