/** The tiles for the programs, timers and loops that a regulator stores and runs by itself. */
import type { RouteName } from '../../../navigation/routes';
import type { TextKey } from '../../../shell/i18n';
import type { IconName } from '../../../widgets/Icon';
import type { ListName } from '../status';

interface ListDefinition {
  label: TextKey;
  icon: IconName;
  route: RouteName;
  /** The list contains programs. Its screen also gets the parameter `isOFF`: whether the regulator is off. */
  isProgram?: true;
}

// prettier-ignore
export const listDefinitions: Record<ListName, ListDefinition> = {
  timers: { label: '定时', icon: 'clock', route: 'SheBeiCaoZuoIndexWenDuCaoZuoDingShiListScreen' },
  loops: { label: '循环', icon: 'loop', route: 'SheBeiCaoZuoIndexWenDuCaoZuoXunHuanListScreen' },
  sequences: { label: 'WENDUAI序列温控', icon: 'bySequence', route: 'SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieScreen', isProgram: true },
  curves: { label: 'WENDUAI曲线温控', icon: 'curve', route: 'SheBeiCaoZuoIndexWenDuCaoZuoScanListScreen', isProgram: true },
  intervals: { label: 'WENDUAI区间温控', icon: 'interval', route: 'SheBeiCaoZuoIndexWenDuCaoZuoAreaListScreen', isProgram: true },
};
