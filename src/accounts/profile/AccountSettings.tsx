/** The two things that can happen to an account itself: another number or address, and its end. */
import type { RouteProps } from '../../navigation/routeComponent';
import { globals } from '../../shell/globals';
import { t } from '../../shell/i18n';
import { Page } from '../../widgets/Page';
import { splitAccount, mobileDialCode } from '../account';
import { MenuCard } from './MenuCard';

export default function AccountSettings({ navigation }: RouteProps) {
  const isNumber = splitAccount(globals.curUserPhone).dialCode === mobileDialCode;
  return (
    <Page>
      <MenuCard
        rows={[
          {
            key: 'change',
            icon: isNumber ? 'phone' : 'email',
            label: t(isNumber ? 'WODE更换手机号' : 'WODE更换邮箱'),
            onPress: () => navigation.navigate('GengHuanZhangHaoScreen'),
          },
          {
            key: 'cancel',
            icon: 'accountRemove',
            label: t('WODE注销账号'),
            onPress: () => navigation.navigate('ZhuXiaoScreen'),
          },
        ]}
      />
    </Page>
  );
}
