/** Where the code of each route lies. A route without a row shows a placeholder. */
import type { Screens } from './navigation/lazyScreen';

export const screens: Screens = {
  ChanPinWenDangScreen: () => import('./widgets/webPages').then(pages => ({ default: pages.ManualPage })),
  NoticeIndexScreen: () => import('./widgets/webPages').then(pages => ({ default: pages.NoticePage })),
};
