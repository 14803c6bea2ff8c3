/** The two kinds of generator: all that their pages differ in, but for the panels of their modes. */
import type { RouteName } from '../../navigation/routes';
import { type Layout, layouts } from './protocol';

export interface GeneratorKind {
  name: 'dual' | 'single';
  layout: Layout;
  limitsRoute: RouteName;
  operationRoute: RouteName;
  /** A page above has closed, and the link is the generator's screen's again. */
  subpageClosedEvent: 'refShuangLuPWMListener' | 'refDanLuPWMListener';
  /** By channel. */
  limitMethods: readonly string[];
  /** Before "time", in such a write over the broker. */
  spaceBeforeTime: string;
  /** Where the output time stands in its box. */
  outputTimeAlignment: 'flex-end' | 'center';
}

export const dual: GeneratorKind = {
  name: 'dual',
  layout: layouts.dual,
  limitsRoute: 'PwmSettingPageScreen',
  operationRoute: 'PwmCaoZuoScreen',
  subpageClosedEvent: 'refShuangLuPWMListener',
  limitMethods: ['CH1-SETTING', 'CH2-SETTING'],
  spaceBeforeTime: ' ',
  outputTimeAlignment: 'flex-end',
};

export const single: GeneratorKind = {
  name: 'single',
  layout: layouts.single,
  limitsRoute: 'PwmDanLuSettingPageScreen',
  operationRoute: 'PwmDanLuCaoZuoScreen',
  subpageClosedEvent: 'refDanLuPWMListener',
  limitMethods: ['CH-SETTING'],
  spaceBeforeTime: '',
  outputTimeAlignment: 'center',
};
