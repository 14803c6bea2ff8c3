/** Draws registration and password recovery, one step at a time. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { asScreen } from '../../navigation/asScreen';
import { t } from '../../shell/i18n';
import { Button } from '../../widgets/buttons/Button';
import { WaitModal } from '../../widgets/overlay/dialogs';
import { Field } from '../../widgets/entry/Field';
import { Card, Page } from '../../widgets/Page';
import { Picture } from '../../widgets/Picture';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { numberCode } from '../account';
import { AccountField } from '../forms/AccountField';
import { CodeField } from '../forms/CodeField';
import { CountryRow } from '../forms/CountryRow';
import { useFieldOrder } from '../forms/fieldOrder';
import { PageHead } from '../PageHead';
import { TextLink } from '../forms/TextLink';
import { Recovery, Registration, type Wizard } from './Wizard';

interface StepProps {
  screen: Wizard;
}

const WizardView = ({ screen }: StepProps) => {
  const { state, kind } = screen;
  const Step = state.step === 1 ? CountryStep : state.step === 2 ? AccountStep : PasswordStep;
  return (
    <Page>
      {state.step < 3 ? <PageHead picture={kind.picture} title={t(kind.title)} /> : null}
      <Step screen={screen} />
      {kind.toLogin && state.step < 3 ? (
        <TextLink text={t(kind.toLogin)} onPress={() => screen.place.close()} style={styles.middle} />
      ) : null}
      <WaitModal modalShow={state.waitModalShow} onClose={() => (state.waitModalShow = false)} />
    </Page>
  );
};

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
      <Card>
        <AccountField
          autoFocus
          last
          isNumber={isNumber}
          label={t(isNumber ? 'S0000026' : 'SC1000204')}
          value={state.phonePad}
          onChangeText={typed => (state.phonePad = typed)}
          returnKeyType="send"
          // Whoever mistyped goes on typing.
          blurOnSubmit={false}
          onSubmitEditing={() => void screen.sendFirstCode()}
        />
      </Card>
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
        <Text style={styles.middle}>{t('ZHUCE验证码发送')}</Text>
        <Text style={styles.account}>{dialCode === numberCode ? `${dialCode} ${screen.account}` : screen.account}</Text>
      </View>
      <Card>
        <CodeField
          autoFocus
          code={code}
          onSend={() => screen.sendAgain()}
          value={state.msgCode}
          onChangeText={typed => (state.msgCode = typed)}
          {...order(0)}
        />
      </Card>
      <View style={styles.delay}>
        {urgent ? <Picture name="warning" size={16} color={colors.accent} /> : null}
        <Text style={[styles.hint, urgent && styles.urgent]}>{t('ZHUCE验证码提示')}</Text>
      </View>
      <Card>
        <Field
          inCard
          secret
          picture="lock"
          label={t(kind.passwordHint)}
          value={state.password}
          onChangeText={typed => (state.password = typed)}
          autoComplete="new-password"
          {...order(1)}
        />
        <Field
          inCard
          last
          secret
          picture="lock"
          label={t('SC1000208')}
          value={state.querenPassword}
          onChangeText={typed => (state.querenPassword = typed)}
          autoComplete="new-password"
          {...order(2)}
        />
      </Card>
      <Button text={t(kind.submitText)} onPress={() => void screen.submit()} />
    </>
  );
});

export const RegistrationScreen = asScreen(Registration, WizardView);
export const RecoveryScreen = asScreen(Recovery, WizardView);

const styles = StyleSheet.create({
  middle: { color: colors.quiet, textAlign: 'center' },
  hint: { flexShrink: 1, color: colors.quiet, fontSize: font.small, lineHeight: 20, marginHorizontal: 4 },
  urgent: { color: colors.accentDeep },
  sent: { gap: 4, marginVertical: 8 },
  account: { fontSize: font.title, fontWeight: '600', textAlign: 'center' },
  delay: { flexDirection: 'row', gap: 2, marginTop: -8 },
});
