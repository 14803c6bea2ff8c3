/** The five lists that a regulator keeps and runs by itself: a tile each. */
import type { RouteName } from '../../../navigation/routes';
import type { TextKey } from '../../../shell/i18n';
import type { IconName } from '../../../widgets/Icon';
import type { ListName } from '../status';

interface ListDefinition {
  label: TextKey;
  icon: IconName;
  route: RouteName;
  /** Programs are told whether the regulator is off; timers are not. */
  isProgram?: true;
}

// prettier-ignore
export const lists: Record<ListName, ListDefinition> = {
  timers: { label: '定时', icon: 'clock', route: 'SheBeiCaoZuoIndexWenDuCaoZuoDingShiListScreen' },
  loops: { label: '循环', icon: 'loop', route: 'SheBeiCaoZuoIndexWenDuCaoZuoXunHuanListScreen' },
  sequences: { label: 'WENDUAI序列温控', icon: 'bySequence', route: 'SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieScreen', isProgram: true },
  curves: { label: 'WENDUAI曲线温控', icon: 'curve', route: 'SheBeiCaoZuoIndexWenDuCaoZuoScanListScreen', isProgram: true },
  intervals: { label: 'WENDUAI区间温控', icon: 'interval', route: 'SheBeiCaoZuoIndexWenDuCaoZuoAreaListScreen', isProgram: true },
};
