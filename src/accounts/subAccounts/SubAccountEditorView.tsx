/** The view of the sub-account editor: a form, and below it the categories that the sub-account may use. */
import { StyleSheet } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { Button } from '../../widgets/buttons/Button';
import { Field, type FieldProps } from '../../widgets/entry/Field';
import { Card, Page, Row } from '../../widgets/Page';
import { RetryMessage } from '../../widgets/RetryMessage';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { CheckboxIcon } from '../../widgets/entry/Checkbox';
import { Touch } from '../../widgets/Touch';
import { subAccountLoginName } from '../account';
import { useReturnKeyNavigation } from '../forms/useReturnKeyNavigation';
import { SubAccountEditor } from './SubAccountEditor';

const SubAccountEditorView = ({ screen }: { screen: SubAccountEditor }) => {
  const { ziZhangHao, isCreate, zhuZhangHaoFenZu, hasLoadingFailed } = screen.state;
  const submit = () => void screen.submit();
  const fieldProps = useReturnKeyNavigation(isCreate ? 2 : 1, submit);
  const submitButton = <Button text={t('WODE子账号管理提交')} onPress={submit} testID="submit" />;
  return (
    <Page footer={isCreate ? submitButton : null}>
      <Card title={t('WODE子账号管理子账号信息')}>
        <LabeledField
          selectTextOnFocus
          label={t('WODE子账号管理名称')}
          placeholder={t('WODE子账号管理在此输入账号名称')}
          value={ziZhangHao.userName ?? ''}
          onChangeText={text => screen.setField('userName', text)}
          {...fieldProps(0)}
        />
        <LabeledField
          editable={isCreate}
          label={t('WODE子账号管理账号')}
          placeholder={isCreate ? t('WODE子账号管理在此输入扩展名') : undefined}
          value={isCreate ? (ziZhangHao.phone ?? '') : subAccountLoginName(ziZhangHao.phone ?? '')}
          onChangeText={text => screen.setField('phone', text)}
          style={!isCreate && styles.readOnly}
          {...(isCreate && fieldProps(1))}
        />
        {/* `secureTextEntry` instead of `secret`, because `secret` would add a button that reveals the password. */}
        <LabeledField
          last
          selectTextOnFocus
          label={t('WODE子账号管理密码')}
          placeholder={t('WODE子账号管理在此设置密码')}
          secureTextEntry
          autoComplete="new-password"
          value={ziZhangHao.password ?? ''}
          onChangeText={text => screen.setField('password', text)}
          {...fieldProps(isCreate ? 2 : 1)}
        />
      </Card>
      {isCreate ? null : submitButton}
      {isCreate ? null : (
        <Card title={t('WODE子账号管理授权分组')}>
          {hasLoadingFailed ? <RetryMessage onRetry={() => void screen.queryChildUserDeviceClassify()} /> : null}
          {zhuZhangHaoFenZu.map(({ businessId, name, isFenPei }, n) => (
            <Touch
              key={businessId}
              role="checkbox"
              on={isFenPei === 1}
              label={name}
              onPress={() => void screen.shouQuan(businessId, isFenPei)}
            >
              <Row label={name} value={<CheckboxIcon on={isFenPei === 1} />} last={n === zhuZhangHaoFenZu.length - 1} />
            </Touch>
          ))}
        </Card>
      )}
    </Page>
  );
};

const LabeledField = (props: FieldProps) => (
  <Field inCard autoComplete="off" prefix={<Text style={styles.label}>{`${props.label}:`}</Text>} {...props} />
);

export default createScreen(SubAccountEditor, SubAccountEditorView);

const styles = StyleSheet.create({
  label: { minWidth: 84, fontSize: font.text },
  readOnly: { color: colors.quiet },
});
