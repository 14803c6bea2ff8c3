/** Functions that load the code of screens. The app starts with one of the two `firstScreens`. */
import type { GetScreenLoader, ScreenLoaders } from './navigation/getRouteComponent';

export const firstScreens = {
  Login: () => import('./accounts/signIn/LoginView'),
  WoDeSheBeiIndexScreen: () => import('./devices/list/DeviceListView'),
} satisfies Partial<ScreenLoaders>;

/**
 * Returns the function that loads a screen. Loads `screens.ts` only for other screens than the first two: in browsers,
 * this module contains the names of all screens' files, which would slow down the start.
 */
export const getScreenLoader: GetScreenLoader = name =>
  name === 'Login' || name === 'WoDeSheBeiIndexScreen'
    ? firstScreens[name]
    : () => import('./screens').then(({ screens }) => screens[name]());
