/** The view of the list of sub-accounts. */
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { t } from '../../shell/i18n';
import { Button } from '../../widgets/buttons/Button';
import { CustomModal } from '../../widgets/overlay/dialogs';
import { Card, Page, Row } from '../../widgets/Page';
import { Icon } from '../../widgets/Icon';
import { RetryMessage } from '../../widgets/RetryMessage';
import { TapGuardedRows } from '../../widgets/TapGuardedRows';
import { Text } from '../../widgets/Text';
import { colors, font, gutter } from '../../widgets/theme';
import { IconButton } from '../../widgets/buttons/IconButton';
import { Touch } from '../../widgets/Touch';
import { subAccountLoginName } from '../account';
import { SubAccounts, type ZiZhangHao } from './SubAccounts';

const SubAccountsView = ({ screen }: { screen: SubAccounts }) => {
  const { state, navigation } = screen;
  const accountToDelete = state.zhangHaoLieBiao.find(({ businessId }) => businessId === state.deleteBusinessId);
  return (
    <Page
      footer={
        <Button
          text={t('WODE子账号管理添加子账号')}
          onPress={() => navigation.navigate('ShouQuanFenZuScreen')}
          testID="add-sub-account"
        />
      }
    >
      <Card title={t('WODE子账号管理使用说明')} style={styles.notes}>
        <Text style={styles.note}>{t('WODE子账号管理使用说明内容')}</Text>
      </Card>
      <View style={styles.list}>
        <Text style={styles.title}>{t('WODE子账号管理子账号信息')}</Text>
        {state.hasLoadingFailed ? <RetryMessage onRetry={() => void screen.queryChildUserDeviceClassify()} /> : null}
        <TapGuardedRows>
          {state.zhangHaoLieBiao.map(subAccount => (
            <SubAccountCard
              key={subAccount.businessId}
              subAccount={subAccount}
              onEdit={() => navigation.navigate('ShouQuanFenZuScreen', { ziZhangHao: subAccount })}
              onDelete={() => (state.deleteBusinessId = subAccount.businessId)}
            />
          ))}
        </TapGuardedRows>
      </View>
      <CustomModal
        danger
        visible={accountToDelete !== undefined}
        title={t('SC1000136')}
        buttonAlone={t('SC1000139')}
        onConfirm={() => screen.deleteChildUser()}
        onClose={() => (state.deleteBusinessId = undefined)}
      >
        {`${accountToDelete?.userName}\n${t('WODE子账号管理确认删除数据吗')}?`}
      </CustomModal>
    </Page>
  );
};

interface SubAccountCardProps {
  subAccount: ZiZhangHao;
  onEdit: () => void;
  onDelete: () => void;
}

const SubAccountCard = ({ subAccount, onEdit, onDelete }: SubAccountCardProps) => {
  const categories = subAccount.listDeviceClassify ?? [];
  return (
    <Card>
      <View style={styles.head}>
        <Text numberOfLines={2} style={styles.name}>
          {subAccount.userName}
        </Text>
        <IconButton icon="edit" label={`${t('编辑')} ${subAccount.userName}`} onPress={onEdit} />
        <IconButton icon="delete" label={`${t('删除')} ${subAccount.userName}`} onPress={onDelete} />
      </View>
      <Text style={styles.line}>{`${t('WODE子账号管理登录账号')}: ${subAccountLoginName(subAccount.phone)}`}</Text>
      <Text style={styles.line}>{`${t('WODE子账号管理密码')}: ••••••`}</Text>
      <View style={styles.categories}>
        {categories.length ? (
          categories.map(({ businessId, name }, n) => (
            <Row key={businessId} label={name} last={n === categories.length - 1} />
          ))
        ) : (
          <Touch onPress={onEdit} style={styles.grant}>
            <Text style={styles.grantText}>{t('WODE子账号管理授权分组')}</Text>
            <Icon name="add" size={20} color={colors.accent} />
          </Touch>
        )}
      </View>
    </Card>
  );
};

export default createScreen(SubAccounts, SubAccountsView);

const styles = StyleSheet.create({
  notes: { paddingVertical: 14 },
  note: { lineHeight: 22, color: colors.quiet },
  list: { gap: gutter },
  title: { color: colors.quiet, fontSize: font.small, marginLeft: 4, marginBottom: -4 },
  head: { minHeight: 54, flexDirection: 'row', alignItems: 'center', marginRight: -10 },
  name: { flex: 1, fontSize: font.text, fontWeight: '600' },
  line: { color: colors.quiet, lineHeight: 24 },
  categories: { marginTop: 12, borderTopWidth: 1, borderTopColor: colors.line },
  grant: { minHeight: 54, flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  grantText: { color: colors.accentDeep, fontSize: font.text },
});
