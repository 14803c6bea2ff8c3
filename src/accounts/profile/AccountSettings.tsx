/** A menu with two entries: change the account's phone number or e-mail address, and cancel the account. */
import type { RouteProps } from '../../navigation/getRouteComponent';
import { globals } from '../../shell/globals';
import { t } from '../../shell/i18n';
import { Page } from '../../widgets/Page';
import { splitAccount, mobileDialCode } from '../account';
import { MenuCard } from './MenuCard';

export default function AccountSettings({ navigation }: RouteProps) {
  const isPhoneNumber = splitAccount(globals.curUserPhone).dialCode === mobileDialCode;
  return (
    <Page>
      <MenuCard
        rows={[
          {
            key: 'change',
            icon: isPhoneNumber ? 'phone' : 'email',
            label: t(isPhoneNumber ? 'WODE更换手机号' : 'WODE更换邮箱'),
            // Both kinds of account open the same route without parameters, so the kind affects
            // only the icon and label here.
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
