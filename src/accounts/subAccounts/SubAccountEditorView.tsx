/** Draws one sub-account: its form, and below it the categories that it manages. */
import { StyleSheet } from 'react-native';

import { asScreen } from '../../navigation/asScreen';
import { t } from '../../shell/i18n';
import { Button } from '../../widgets/buttons/Button';
import { Field, type FieldProps } from '../../widgets/entry/Field';
import { Card, Page, Row } from '../../widgets/Page';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { TickMark } from '../../widgets/entry/Tick';
import { Touch } from '../../widgets/Touch';
import { subAccountLogin } from '../account';
import { useFieldOrder } from '../forms/fieldOrder';
import { SubAccountEditor } from './SubAccountEditor';

const SubAccountEditorView = ({ screen }: { screen: SubAccountEditor }) => {
  const { ziZhangHao, isCreate, zhuZhangHaoFenZu } = screen.state;
  const submit = () => void screen.submit();
  const order = useFieldOrder(isCreate ? 2 : 1, submit);
  const button = <Button text={t('WODE子账号管理提交')} onPress={submit} testID="submit" />;
  return (
    <Page fixed={isCreate ? button : null}>
      <Card title={t('WODE子账号管理子账号信息')}>
        <Line
          selectTextOnFocus
          label={t('WODE子账号管理名称')}
          placeholder={t('WODE子账号管理在此输入账号名称')}
          value={ziZhangHao.userName ?? ''}
          onChangeText={typed => screen.type('userName', typed)}
          {...order(0)}
        />
        <Line
          editable={isCreate}
          label={t('WODE子账号管理账号')}
          placeholder={isCreate ? t('WODE子账号管理在此输入扩展名') : undefined}
          value={isCreate ? (ziZhangHao.phone ?? '') : subAccountLogin(ziZhangHao.phone ?? '')}
          onChangeText={typed => screen.type('phone', typed)}
          style={!isCreate && styles.known}
          {...(isCreate && order(1))}
        />
        {/* No eye: nobody but its user reads this password. */}
        <Line
          last
          selectTextOnFocus
          label={t('WODE子账号管理密码')}
          placeholder={t('WODE子账号管理在此设置密码')}
          secureTextEntry
          autoComplete="new-password"
          value={ziZhangHao.password ?? ''}
          onChangeText={typed => screen.type('password', typed)}
          {...order(isCreate ? 2 : 1)}
        />
      </Card>
      {isCreate ? null : button}
      {isCreate ? null : (
        <Card title={t('WODE子账号管理授权分组')}>
          {zhuZhangHaoFenZu.map(({ businessId, name, isFenPei }, n) => (
            <Touch
              key={businessId}
              role="checkbox"
              on={isFenPei === 1}
              label={name}
              onPress={() => void screen.shouQuan(businessId, isFenPei)}
            >
              <Row label={name} value={<TickMark on={isFenPei === 1} />} last={n === zhuZhangHaoFenZu.length - 1} />
            </Touch>
          ))}
        </Card>
      )}
    </Page>
  );
};

const Line = (props: FieldProps) => (
  <Field inCard autoComplete="off" before={<Text style={styles.label}>{`${props.label}:`}</Text>} {...props} />
);

export default asScreen(SubAccountEditor, SubAccountEditorView);

const styles = StyleSheet.create({
  label: { minWidth: 84, fontSize: font.text },
  known: { color: colors.quiet },
});
