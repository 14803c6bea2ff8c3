/** The two kinds of generator: all that their pages differ in, but for the panels of their modes. */
import type { RouteName } from '../../navigation/routes';
import { type Layout, layouts } from './protocol';

export interface Kind {
  name: 'dual' | 'single';
  layout: Layout;
  limitsRoute: RouteName;
  operationRoute: RouteName;
  /** A page above has closed, and the link is the generator's screen's again. */
  event: 'refShuangLuPWMListener' | 'refDanLuPWMListener';
  /** By channel. */
  limitWrites: readonly string[];
  /** Before "time", in such a write over the broker. */
  limitBlank: string;
  /** Where the output time stands in its box. */
  outputTime: 'flex-end' | 'center';
}

export const dual: Kind = {
  name: 'dual',
  layout: layouts.dual,
  limitsRoute: 'PwmSettingPageScreen',
  operationRoute: 'PwmCaoZuoScreen',
  event: 'refShuangLuPWMListener',
  limitWrites: ['CH1-SETTING', 'CH2-SETTING'],
  limitBlank: ' ',
  outputTime: 'flex-end',
};

export const single: Kind = {
  name: 'single',
  layout: layouts.single,
  limitsRoute: 'PwmDanLuSettingPageScreen',
  operationRoute: 'PwmDanLuCaoZuoScreen',
  event: 'refDanLuPWMListener',
  limitWrites: ['CH-SETTING'],
  limitBlank: '',
  outputTime: 'center',
};
