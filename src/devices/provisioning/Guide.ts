/** The pages that show how a device is made ready for one way of adding. They decide nothing, and hand their parameters on. */
import type { RouteName } from '../../navigation/routes';
import { type ScreenNavigation, Screen, observableState } from '../../navigation/Screen';
import type { TextKey } from '../../shell/i18n';
import type { FlashPattern } from './Indicator';

export interface GuidePage {
  text: TextKey;
  /** Without it the page has its text alone. */
  flashPattern?: FlashPattern;
  /** The user must say that the light is right; "insistent" points at the tick when it was forgotten. */
  checkbox?: 'silent' | 'insistent';
  nextRoute: RouteName;
}

// prettier-ignore
export const guidePages = {
  touch: { text: 'TIANJIATOUCH模式操作后期改3', flashPattern: 'fourTimes', checkbox: 'insistent', nextRoute: 'WifiTianXieScreen' },
  hotspotFirst: { text: 'TIANJIATOUCH模式操作后期改1', flashPattern: 'fourTimes', nextRoute: 'SecondPageJianRongScreen' },
  hotspotSecond: { text: 'TIANJIATOUCH模式操作后期改2', flashPattern: 'fast', checkbox: 'silent', nextRoute: 'WifiTianXieScreen' },
  bluetooth: { text: '请检查产品说明书', nextRoute: 'souSuoLanYaLanYaPeiZhiScreen' },
} satisfies Record<string, GuidePage>;

export class Guide extends Screen {
  readonly state = observableState({ confirm: false, isPulsing: false });

  constructor(
    navigation: ScreenNavigation,
    readonly page: GuidePage,
  ) {
    super(navigation);
  }

  get canContinue(): boolean {
    return !this.page.checkbox || this.state.confirm;
  }

  next(): void {
    if (this.canContinue) this.navigation.navigate(this.page.nextRoute, { ...this.params });
    else if (this.page.checkbox === 'insistent') this.triggerPulseAnimation();
  }

  private triggerPulseAnimation(): void {
    this.state.isPulsing = true;
    for (const step of [1, 2, 3, 4, 5]) this.runAfter(step * 500, () => (this.state.isPulsing = step % 2 === 0));
  }
}
