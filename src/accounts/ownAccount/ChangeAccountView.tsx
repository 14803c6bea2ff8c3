/** Draws the page for a new number or address: two sides, each with its code. */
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
import { CodeField } from '../forms/CodeField';
import { useFieldOrder } from '../forms/useFieldOrder';
import { PageHead } from '../PageHead';

const ChangeAccountView = ({ screen }: { screen: ChangeAccount }) => {
  const { state, type } = screen;
  const { heading, newTitle, enterNew } = accountKinds[type];
  const fieldProps = useFieldOrder(2, () => void screen.submit());
  const isNumber = type === 'phone';
  return (
    <Page footer={<Button text={t('WODE提交')} onPress={() => void screen.submit()} testID="submit" />}>
      <PageHead icon={isNumber ? 'phone' : 'email'} title={t(heading)} />
      <AccountSide screen={screen} side="old" title={t('WODE当前绑定账号')} fieldProps={fieldProps(0)}>
        <AccountField
          isNumber={isNumber}
          editable={false}
          label={t('WODE当前绑定账号')}
          value={state.curAccount || '--'}
        />
      </AccountSide>
      <AccountSide screen={screen} side="new" title={t(newTitle)} fieldProps={fieldProps(2)}>
        <AccountField
          isNumber={isNumber}
          label={t(enterNew)}
          value={state.newAccount}
          onChangeText={typed => (state.newAccount = typed)}
          {...fieldProps(1)}
        />
      </AccountSide>
      <Text style={styles.note}>{t('WODE更换账号说明')}</Text>
    </Page>
  );
};

interface AccountSideProps {
  screen: ChangeAccount;
  side: Side;
  title: string;
  fieldProps: Partial<FieldProps>;
  children: ReactNode;
}

/** An account, and the code that was sent to it. */
const AccountSide = observer(({ screen, side, title, fieldProps, children }: AccountSideProps) => {
  const field = `${side}MsgCode` as const;
  return (
    <Card title={title}>
      {children}
      <CodeField
        code={screen.codes[side]}
        onSend={() => void screen.sendMsgCode(side)}
        value={screen.state[field]}
        onChangeText={typed => (screen.state[field] = typed)}
        {...fieldProps}
      />
    </Card>
  );
});

export default createScreen(ChangeAccount, ChangeAccountView);

const styles = StyleSheet.create({
  note: { fontSize: font.small, lineHeight: 20, color: colors.quiet, marginHorizontal: 4 },
});
