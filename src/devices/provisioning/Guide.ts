/**
 * Instructions for putting a device into pairing mode. Each method of adding a device has its own text and next screen.
 */
import type { RouteName } from '../../navigation/routes';
import { type ScreenNavigation, Screen, observableState } from '../../navigation/Screen';
import type { TextKey } from '../../shell/i18n';
import type { FlashPattern } from './ModuleIllustrations';

export interface GuideContent {
  text: TextKey;
  /** How the device's indicator light flashes in pairing mode. Without it, the screen shows only the text. */
  flashPattern?: FlashPattern;
  /**
   * With a checkbox, the user must confirm that the light flashes correctly before continuing. If they forget it,
   * "insistent" makes the checkbox blink.
   */
  checkbox?: 'silent' | 'insistent';
  nextRoute: RouteName;
}

// prettier-ignore
export const guideContents = {
  touch: { text: 'TIANJIATOUCH模式操作后期改3', flashPattern: 'fourTimes', checkbox: 'insistent', nextRoute: 'WifiTianXieScreen' },
  hotspotFirst: { text: 'TIANJIATOUCH模式操作后期改1', flashPattern: 'fourTimes', nextRoute: 'SecondPageJianRongScreen' },
  hotspotSecond: { text: 'TIANJIATOUCH模式操作后期改2', flashPattern: 'fast', checkbox: 'silent', nextRoute: 'WifiTianXieScreen' },
  bluetooth: { text: '请检查产品说明书', nextRoute: 'souSuoLanYaLanYaPeiZhiScreen' },
} satisfies Record<string, GuideContent>;

export class Guide extends Screen {
  readonly state = observableState({
    /** Whether the checkbox is checked. */
    confirm: false,
    /** Whether the checkbox has a red border now. Changes several times while the checkbox blinks. */
    isPulsing: false,
  });

  constructor(
    navigation: ScreenNavigation,
    readonly content: GuideContent,
  ) {
    super(navigation);
  }

  get canContinue(): boolean {
    return !this.content.checkbox || this.state.confirm;
  }

  /** Opens the next screen, unless the user must check the checkbox first. */
  next(): void {
    if (this.canContinue) this.navigation.navigate(this.content.nextRoute, { ...this.params });
    else if (this.content.checkbox === 'insistent') this.triggerPulseAnimation();
  }

  private triggerPulseAnimation(): void {
    this.state.isPulsing = true;
    for (const step of [1, 2, 3, 4, 5]) this.runAfter(step * 500, () => (this.state.isPulsing = step % 2 === 0));
  }
}
