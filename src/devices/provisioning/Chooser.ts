/** The entrance to the three ways of adding a device. */
import { isVisitorSignedIn } from '../../accounts/session';
import type { RouteName } from '../../navigation/routes';
import { Screen } from '../../navigation/Screen';
import { t } from '../../shell/i18n';
import { PhoneSettingsPrompt } from '../kit/phone/PhoneSettingsPrompt';
import { type AddingParams, compatibilityMode, touchMode } from './params';

/**
 * `satisfies` checks each row yet keeps the three keys as literal types, which `choose` takes as
 * its parameter type, so a new row is at once a valid argument. Two rows share `touchMode`: the
 * route tells them apart, not the mode.
 */
const methods = {
  touch: { route: 'FirstPageTouchScreen', mode: touchMode, allowsVisitor: false },
  hotspot: { route: 'FirstPageJianRongScreen', mode: compatibilityMode, allowsVisitor: false },
  bluetooth: { route: 'souSuoLanYaLanYaPeiZhiScreen', mode: touchMode, allowsVisitor: true },
} satisfies Record<string, { route: RouteName; mode: number; allowsVisitor: boolean }>;

export class Chooser extends Screen<AddingParams> {
  readonly question = new PhoneSettingsPrompt();
  private isVisitor = false;

  protected override onOpen(): void {
    // Neither this request nor the visitor question is awaited, so the screen can be used while
    // both are still open.
    void this.checkBlueLocation();
    void isVisitorSignedIn().then(isVisitor => (this.isVisitor = isVisitor));
    this.listen('goBackTwo', () => this.navigation.close());
  }

  /** For the steps to come; the answer bars none of them. */
  private checkBlueLocation(): Promise<boolean> {
    return this.question.requestBluetoothPermissions(['bluetooth', 'nearbyWifi']);
  }

  choose(method: keyof typeof methods): void {
    const { route, mode, allowsVisitor } = methods[method];
    // A registered user passes with any method, a visitor only with bluetooth. The navigation ends
    // the method here, so the toast below is for refused visitors.
    if (allowsVisitor || !this.isVisitor)
      return this.navigation.navigate(route, { tianJiaSheBeiModel: mode, returnData: this.params.returnData });
    this.toast(t('LOGIN请注册账号后再使用该功能'));
    // The second's delay lets the toast be read before the screen changes.
    this.runAfter(1000, () => this.navigation.navigate('ZhuCe'));
  }
}
