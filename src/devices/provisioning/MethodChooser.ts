/** The first screen for adding a device. The user chooses one of three methods. */
import { isVisitorSignedIn } from '../../accounts/session';
import type { RouteName } from '../../navigation/routes';
import { Screen } from '../../navigation/Screen';
import { t } from '../../shell/i18n';
import { PhoneSettingsPrompt } from '../kit/phone/PhoneSettingsPrompt';
import { type AddingParams, compatibilityMode, touchMode } from './params';

/** `allowsVisitor` says whether a user who is signed in as a visitor can use the method. */
const methods = {
  touch: { route: 'FirstPageTouchScreen', mode: touchMode, allowsVisitor: false },
  hotspot: { route: 'FirstPageJianRongScreen', mode: compatibilityMode, allowsVisitor: false },
  bluetooth: { route: 'souSuoLanYaLanYaPeiZhiScreen', mode: touchMode, allowsVisitor: true },
} satisfies Record<string, { route: RouteName; mode: number; allowsVisitor: boolean }>;

export class MethodChooser extends Screen<AddingParams> {
  readonly phoneSettingsPrompt = new PhoneSettingsPrompt();
  private isVisitor = false;

  protected override onOpen(): void {
    void this.checkBlueLocation();
    void isVisitorSignedIn().then(isVisitor => (this.isVisitor = isVisitor));
    this.listen('goBackTwo', () => this.navigation.close());
  }

  /** Asks for the permissions that the next screens need. The user can continue without them. */
  private checkBlueLocation(): Promise<boolean> {
    return this.phoneSettingsPrompt.requestBluetoothPermissions(['bluetooth', 'nearbyWifi']);
  }

  chooseMethod(method: keyof typeof methods): void {
    const { route, mode, allowsVisitor } = methods[method];
    if (allowsVisitor || !this.isVisitor)
      return this.navigation.navigate(route, { tianJiaSheBeiModel: mode, returnData: this.params.returnData });
    this.toast(t('LOGIN请注册账号后再使用该功能'));
    this.runAfter(1000, () => this.navigation.navigate('ZhuCe'));
  }
}
