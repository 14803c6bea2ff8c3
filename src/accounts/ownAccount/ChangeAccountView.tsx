/** The view of the screen that changes the account's phone number or e-mail address. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { StyleSheet } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { Button } from '../../widgets/buttons/Button';
import type { FieldProps } from '../../widgets/entry/Field';
import { Card, Page } from '../../widgets/Page';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { AccountField } from '../forms/AccountField';
import { ChangeAccount, accountKinds, type Side } from './ChangeAccount';
import { VerificationCodeField } from '../forms/VerificationCodeField';
import { useReturnKeyNavigation } from '../forms/useReturnKeyNavigation';
import { IconHeading } from '../IconHeading';

/**
 * The screen's `type` follows from the current account's dial code and selects the heading, the
 * icon, the prompts and the kind of input. Until an account is loaded, the initial dial code makes
 * this the phone version and the current account shows as `--`. The user can't switch the kind
 * here, because the new account takes over the old dial code.
 */
const ChangeAccountView = ({ screen }: { screen: ChangeAccount }) => {
  const { state, type } = screen;
  const { heading, newAccountTitle, newAccountPrompt } = accountKinds[type];
  // The indexes follow the order on the page: 0 is the old code, 1 the new account and 2 the new
  // code. The current account is read-only and gets no index.
  const fieldProps = useReturnKeyNavigation(2, () => void screen.submit());
  const isPhoneNumber = type === 'phone';
  return (
    <Page footer={<Button text={t('WODE提交')} onPress={() => void screen.submit()} testID="submit" />}>
      <IconHeading icon={isPhoneNumber ? 'phone' : 'email'} title={t(heading)} />
      <AccountCard screen={screen} side="old" title={t('WODE当前绑定账号')} fieldProps={fieldProps(0)}>
        <AccountField
          isPhoneNumber={isPhoneNumber}
          editable={false}
          label={t('WODE当前绑定账号')}
          value={state.curAccount || '--'}
        />
      </AccountCard>
      <AccountCard screen={screen} side="new" title={t(newAccountTitle)} fieldProps={fieldProps(2)}>
        <AccountField
          isPhoneNumber={isPhoneNumber}
          label={t(newAccountPrompt)}
          value={state.newAccount}
          onChangeText={text => (state.newAccount = text)}
          {...fieldProps(1)}
        />
      </AccountCard>
      <Text style={styles.note}>{t('WODE更换账号说明')}</Text>
    </Page>
  );
};

/**
 * `fieldProps` belongs to the code field only. An account field passed as `children` brings its
 * own.
 */
interface AccountCardProps {
  screen: ChangeAccount;
  side: Side;
  title: string;
  fieldProps: Partial<FieldProps>;
  children: ReactNode;
}

/** A card with the current or the new account, and the field for its verification code. */
const AccountCard = observer(({ screen, side, title, fieldProps, children }: AccountCardProps) => {
  // The result is `oldMsgCode` or `newMsgCode`, which must stay the names of the fields in the
  // screen's state. With `as const`, TypeScript checks this, where a plain string type would not.
  const field = `${side}MsgCode` as const;
  return (
    <Card title={title}>
      {children}
      <VerificationCodeField
        code={screen.codes[side]}
        onSend={() => void screen.sendMsgCode(side)}
        value={screen.state[field]}
        onChangeText={text => (screen.state[field] = text)}
        {...fieldProps}
      />
    </Card>
  );
});

/**
 * The class comes first and the view second; the view receives the instance as its `screen` prop.
 */
export default createScreen(ChangeAccount, ChangeAccountView);

const styles = StyleSheet.create({
  note: { fontSize: font.small, lineHeight: 20, color: colors.quiet, marginHorizontal: 4 },
});
