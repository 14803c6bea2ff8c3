/** The differences between generators with two channels and with one. For their work modes, see `modes`. */
import type { RouteName } from '../../navigation/routes';
import { type Layout, layouts } from './protocol';

export interface GeneratorKind {
  name: 'dual' | 'single';
  layout: Layout;
  limitsRoute: RouteName;
  operationRoute: RouteName;
  /** A subpage emits this event when it closes, so that the generator's screen takes its connections back. */
  subpageClosedEvent: 'refShuangLuPWMListener' | 'refDanLuPWMListener';
  /** By channel: the method of the command that sets the limits. */
  limitMethods: readonly string[];
  /** The text before "time" in the commands that set the limits, if they are sent over the broker. */
  spaceBeforeTime: string;
  /** The alignment of the output time in its box. */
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
