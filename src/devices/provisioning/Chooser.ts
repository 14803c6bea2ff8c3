/** The entrance to the three ways of adding a device. */
import { isVisitorSignedIn } from '../../accounts/session';
import type { RouteName } from '../../navigation/routes';
import { Screen } from '../../navigation/Screen';
import { t } from '../../shell/i18n';
import { SettingsQuestion } from '../kit/phone/SettingsQuestion';
import { type AddingParams, compatibilityMode, touchMode } from './params';

const ways = {
  touch: { route: 'FirstPageTouchScreen', mode: touchMode, forVisitor: false },
  hotspot: { route: 'FirstPageJianRongScreen', mode: compatibilityMode, forVisitor: false },
  bluetooth: { route: 'souSuoLanYaLanYaPeiZhiScreen', mode: touchMode, forVisitor: true },
} satisfies Record<string, { route: RouteName; mode: number; forVisitor: boolean }>;

export class Chooser extends Screen<AddingParams> {
  readonly question = new SettingsQuestion();
  private isVisitor = false;

  protected override open(): void {
    void this.checkBlueLocation();
    void isVisitorSignedIn().then(visitor => (this.isVisitor = visitor));
    this.listen('goBackTwo', () => this.place.close());
  }

  /** For the steps to come; the answer bars none of them. */
  private checkBlueLocation(): Promise<boolean> {
    return this.question.requestBluetoothPermissions(['bluetooth', 'nearbyWifi']);
  }

  choose(way: keyof typeof ways): void {
    const { route, mode, forVisitor } = ways[way];
    if (forVisitor || !this.isVisitor)
      return this.place.navigate(route, { tianJiaSheBeiModel: mode, returnData: this.params.returnData });
    this.toast(t('LOGIN请注册账号后再使用该功能'));
    this.later(1000, () => this.place.navigate('ZhuCe'));
  }
}
