/** The pages that show how a device is made ready for one way of adding. They decide nothing, and hand their parameters on. */
import type { RouteName } from '../../navigation/routes';
import { type Place, Screen, watched } from '../../navigation/Screen';
import type { TextKey } from '../../shell/i18n';
import type { Flashing } from './Indicator';

export interface GuidePage {
  text: TextKey;
  /** Without it the page has its text alone. */
  light?: Flashing;
  /** The user must say that the light is right; "insistent" points at the tick when it was forgotten. */
  tick?: 'silent' | 'insistent';
  next: RouteName;
}

// prettier-ignore
export const guidePages = {
  touch: { text: 'TIANJIATOUCH模式操作后期改3', light: 'fourTimes', tick: 'insistent', next: 'WifiTianXieScreen' },
  hotspotFirst: { text: 'TIANJIATOUCH模式操作后期改1', light: 'fourTimes', next: 'SecondPageJianRongScreen' },
  hotspotSecond: { text: 'TIANJIATOUCH模式操作后期改2', light: 'fast', tick: 'silent', next: 'WifiTianXieScreen' },
  bluetooth: { text: '请检查产品说明书', next: 'souSuoLanYaLanYaPeiZhiScreen' },
} satisfies Record<string, GuidePage>;

export class Guide extends Screen {
  readonly state = watched({ confirm: false, isPulsing: false });

  constructor(
    place: Place,
    readonly page: GuidePage,
  ) {
    super(place);
  }

  get mayGoOn(): boolean {
    return !this.page.tick || this.state.confirm;
  }

  next(): void {
    if (this.mayGoOn) this.place.navigate(this.page.next, { ...this.params });
    else if (this.page.tick === 'insistent') this.triggerPulseAnimation();
  }

  private triggerPulseAnimation(): void {
    this.state.isPulsing = true;
    for (const step of [1, 2, 3, 4, 5]) this.later(step * 500, () => (this.state.isPulsing = step % 2 === 0));
  }
}
