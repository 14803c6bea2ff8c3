/** The view of the screen that cancels an account. */
import { StyleSheet } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { Button } from '../../widgets/buttons/Button';
import { Card, Page } from '../../widgets/Page';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { Checkbox } from '../../widgets/entry/Checkbox';
import { mobileDialCode } from '../account';
import { AccountField } from '../forms/AccountField';
import { CancelAccount } from './CancelAccount';
import { VerificationCodeField } from '../forms/VerificationCodeField';
import { useReturnKeyNavigation } from '../forms/useReturnKeyNavigation';
import { IconHeading } from '../IconHeading';

/**
 * The view keeps no state of its own: the fields and the checkbox write straight to the screen's
 * observable state, and zhuxiao reads it when called. The button therefore stays enabled for
 * incomplete input, and zhuxiao answers a wrong account or a missing consent with an alert. The
 * account field is set up for a phone number until an account with another dial code, such as
 * `+1`, is loaded.
 */
const CancelAccountView = ({ screen }: { screen: CancelAccount }) => {
  const { state } = screen;
  // The 1 matches the highest index passed to `fieldProps` below, so it has to grow if a field is
  // added.
  const fieldProps = useReturnKeyNavigation(1, () => screen.zhuxiao());
  return (
    <Page footer={<Button tone="delete" text={t('SC1000114')} onPress={() => screen.zhuxiao()} testID="confirm" />}>
      <IconHeading danger icon="accountRemove" title={t('ZHUXIAO标题')} />
      <Card style={styles.warning}>
        <Text style={styles.content}>{t('ZHUXIAO内容')}</Text>
        <Text style={styles.note}>{t('ZHUXIAO注')}</Text>
      </Card>
      <Checkbox on={state.agree} text={t('ZHUXIAO已阅读')} onPress={() => (state.agree = !state.agree)} />
      <Card>
        <AccountField
          isPhoneNumber={state.textQuHaoInputValue === mobileDialCode}
          label={t('ZHUXIAO注销账号')}
          value={state.zhanghao}
          onChangeText={text => (state.zhanghao = text)}
          {...fieldProps(0)}
        />
        <VerificationCodeField
          code={screen.code}
          onSend={() => screen.getSmsCode()}
          value={state.msgCode}
          onChangeText={text => (state.msgCode = text)}
          {...fieldProps(1)}
        />
      </Card>
    </Page>
  );
};

export default createScreen(CancelAccount, CancelAccountView);

/**
 * This constant may follow the component because `styles` is read only while rendering, after the
 * whole module has run.
 */
const styles = StyleSheet.create({
  warning: { paddingVertical: 16, gap: 12 },
  content: { lineHeight: 23 },
  note: { fontSize: font.small, lineHeight: 19, color: colors.quiet },
});
