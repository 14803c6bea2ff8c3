/** The five lists that a regulator keeps and runs by itself: a tile each. */
import type { RouteName } from '../../../navigation/routes';
import type { TextKey } from '../../../shell/i18n';
import type { PictureName } from '../../../widgets/Picture';
import type { ListName } from '../status';

interface ListRow {
  label: TextKey;
  picture: PictureName;
  route: RouteName;
  /** Programs are told whether the regulator is off; timers are not. */
  isProgram?: true;
}

// prettier-ignore
export const lists: Record<ListName, ListRow> = {
  timers: { label: '定时', picture: 'clock', route: 'SheBeiCaoZuoIndexWenDuCaoZuoDingShiListScreen' },
  loops: { label: '循环', picture: 'loop', route: 'SheBeiCaoZuoIndexWenDuCaoZuoXunHuanListScreen' },
  sequences: { label: 'WENDUAI序列温控', picture: 'bySequence', route: 'SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieScreen', isProgram: true },
  curves: { label: 'WENDUAI曲线温控', picture: 'curve', route: 'SheBeiCaoZuoIndexWenDuCaoZuoScanListScreen', isProgram: true },
  intervals: { label: 'WENDUAI区间温控', picture: 'interval', route: 'SheBeiCaoZuoIndexWenDuCaoZuoAreaListScreen', isProgram: true },
};
