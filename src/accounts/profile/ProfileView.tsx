/** The view of the profile tab. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { phone } from '../../platform/phone';
import { globals } from '../../shell/globals';
import { t } from '../../shell/i18n';
import { settings } from '../../shell/settings';
import { CustomModal } from '../../widgets/overlay/dialogs';
import { Field } from '../../widgets/entry/Field';
import { Card, Page } from '../../widgets/Page';
import { Icon } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { splitAccount } from '../account';
import { useReturnKeyNavigation } from '../forms/useReturnKeyNavigation';
import { MenuCard } from './MenuCard';
import { Profile } from './Profile';

const openLink = (url: string) => void phone.openUrl(url).catch(() => console.log("can't open the link"));

const ProfileView = ({ screen }: { screen: Profile }) => {
  const { state, navigation, isVisitor } = screen;
  const areExtraRowsHidden = Number(globals.isIosOnline) !== 1;
  return (
    <Page testID="profile">
      <Card style={styles.head}>
        <View style={styles.avatar}>
          <Icon name="profile" size={32} color={colors.accent} />
        </View>
        <View style={styles.accountText}>
          <Text numberOfLines={2} style={styles.name} testID="account">
            {isVisitor ? t('LOGIN维墨拉克') : splitAccount(state.phone).account}
          </Text>
          <View style={styles.status}>
            <View style={styles.dot} />
            <Text style={styles.signedIn}>{t('WODE已登录')}</Text>
          </View>
        </View>
        {isVisitor ? null : (
          <Touch
            label={t('WODE设置')}
            onPress={() => navigation.navigate('ZhangHaoSheZhiScreen')}
            style={styles.settingsButton}
            testID="account-settings"
          >
            <Icon name="settings" color={colors.quiet} />
          </Touch>
        )}
      </Card>

      {isVisitor ? null : (
        <MenuCard
          title={t('WODE账号与安全')}
          rows={[
            {
              key: 'password',
              icon: 'lock',
              label: t('SW10009'),
              onPress: () => (state.isShowXiuGaiMiMa = true),
            },
            {
              key: 'wechat',
              icon: 'wechat',
              label: t('WODE绑定微信'),
              hidden: areExtraRowsHidden,
              // Don't show "not bound" before the account is loaded.
              chip: state.phone
                ? { text: t(state.wxOpenId ? 'WODE已绑定' : 'WODE未绑定'), good: Boolean(state.wxOpenId) }
                : undefined,
              onPress: () => navigation.navigate('IndexBangDingWeiXinScreen'),
            },
            {
              key: 'subAccount',
              icon: 'users',
              label: t('WODE子账号管理'),
              hidden: !state.isShowZiZhangHao,
              onPress: () => navigation.navigate('ZiZhangHaoIndexScreen'),
            },
          ]}
        />
      )}
      <MenuCard
        title={t('WODE帮助与支持')}
        rows={[
          {
            key: 'feedback',
            icon: 'message',
            label: t('SC1000210'),
            onPress: () => navigation.navigate('LuYanIndexScreen'),
          },
          {
            key: 'about',
            icon: 'info',
            label: t('SW100010'),
            hidden: areExtraRowsHidden,
            onPress: () => navigation.navigate('GuanYuWoMenScreen'),
          },
          {
            key: 'website',
            icon: 'globe',
            label: t('SC1000261'),
            hidden: areExtraRowsHidden,
            onPress: () => openLink(settings.manufacturerSite),
          },
          {
            key: 'douyin',
            icon: 'shortVideo',
            label: t('WODE抖音'),
            onPress: () => openLink(settings.shortVideoLink),
          },
          { key: 'version', icon: 'version', label: t('SC1000207'), value: globals.dangqianVersion },
        ]}
      />
      <Card>
        <Touch onPress={() => (state.logOutVisable = true)} style={styles.signOut} testID="sign-out">
          <Text style={styles.signOutText}>{t('SW100012')}</Text>
        </Touch>
      </Card>

      <CustomModal
        visible={state.isShowXiuGaiMiMa}
        title={t('SW100013')}
        button1={t('SC10009')}
        button2={t('SW100017')}
        onCancel={() => (state.isShowXiuGaiMiMa = false)}
        onClose={() => (state.isShowXiuGaiMiMa = false)}
        onConfirm={() => screen.xiugaimima()}
        busy={screen.waitingOverlay.hide !== undefined}
      >
        <PasswordForm screen={screen} />
      </CustomModal>
      <CustomModal
        visible={state.logOutVisable}
        title={t('SW100018')}
        button1={t('SC10009')}
        button2={t('SW100020')}
        onCancel={() => (state.logOutVisable = false)}
        onClose={() => (state.logOutVisable = false)}
        onConfirm={() => screen.logout()}
      >
        {t('SW100019')}
      </CustomModal>
    </Page>
  );
};

const passwordFields = [
  ['oldpassword', 'SW100014', 'current-password'],
  ['newpassword', 'SW100015', 'new-password'],
  ['qrnewpassword', 'SW100016', 'new-password'],
] as const;

/** The form for a new password. It is a separate observer, so that typing doesn't render the whole profile. */
const PasswordForm = observer(({ screen }: { screen: Profile }) => {
  const fieldProps = useReturnKeyNavigation(passwordFields.length - 1, () => void screen.xiugaimima());
  return (
    <View style={styles.passwords}>
      {passwordFields.map(([field, labelKey, autoComplete], n) => (
        <Field
          key={field}
          hideLabel
          secret
          label={t(labelKey)}
          placeholder={t(labelKey)}
          autoComplete={autoComplete}
          autoFocus={n === 0}
          value={screen.state[field]}
          onChangeText={text => (screen.state[field] = text)}
          {...fieldProps(n)}
        />
      ))}
    </View>
  );
});

export default createScreen(Profile, ProfileView);

const styles = StyleSheet.create({
  head: { flexDirection: 'row', alignItems: 'center', gap: 14, paddingVertical: 18, paddingRight: 8 },
  avatar: {
    width: 56,
    height: 56,
    borderRadius: 28,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accentSoft,
  },
  accountText: { flex: 1, gap: 4 },
  // `minHeight` reserves the line until the account is loaded.
  name: { fontSize: font.text, lineHeight: 24, minHeight: 24, fontWeight: '600' },
  status: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  dot: { width: 8, height: 8, borderRadius: 4, backgroundColor: colors.good },
  signedIn: { fontSize: font.small, color: colors.quiet },
  settingsButton: { width: 48, height: 48, alignItems: 'center', justifyContent: 'center' },
  signOut: { minHeight: 54, alignItems: 'center', justifyContent: 'center' },
  signOutText: { fontSize: font.text, fontWeight: '600', color: colors.bad },
  passwords: { gap: 12 },
});
