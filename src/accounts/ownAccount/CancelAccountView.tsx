/** Draws the page for the end of an account. */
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
import { CodeField } from '../forms/CodeField';
import { useFieldOrder } from '../forms/useFieldOrder';
import { PageHead } from '../PageHead';

const CancelAccountView = ({ screen }: { screen: CancelAccount }) => {
  const { state } = screen;
  const fieldProps = useFieldOrder(1, () => screen.zhuxiao());
  return (
    <Page footer={<Button tone="delete" text={t('SC1000114')} onPress={() => screen.zhuxiao()} testID="confirm" />}>
      <PageHead danger icon="accountRemove" title={t('ZHUXIAO标题')} />
      <Card style={styles.warning}>
        <Text style={styles.content}>{t('ZHUXIAO内容')}</Text>
        <Text style={styles.note}>{t('ZHUXIAO注')}</Text>
      </Card>
      <Checkbox on={state.agree} text={t('ZHUXIAO已阅读')} onPress={() => (state.agree = !state.agree)} />
      <Card>
        <AccountField
          isNumber={state.textQuHaoInputValue === mobileDialCode}
          label={t('ZHUXIAO注销账号')}
          value={state.zhanghao}
          onChangeText={typed => (state.zhanghao = typed)}
          {...fieldProps(0)}
        />
        <CodeField
          code={screen.code}
          onSend={() => screen.getSmsCode()}
          value={state.msgCode}
          onChangeText={typed => (state.msgCode = typed)}
          {...fieldProps(1)}
        />
      </Card>
    </Page>
  );
};

export default createScreen(CancelAccount, CancelAccountView);

const styles = StyleSheet.create({
  warning: { paddingVertical: 16, gap: 12 },
  content: { lineHeight: 23 },
  note: { fontSize: font.small, lineHeight: 19, color: colors.quiet },
});
