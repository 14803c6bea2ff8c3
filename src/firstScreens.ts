/** The loaders of the two screens that the app can start with, and a function that finds the loader of any screen. */
import type { GetScreenLoader, ScreenLoaders } from './navigation/getRouteComponent';

export const firstScreens = {
  Login: () => import('./accounts/signIn/LoginView'),
  WoDeSheBeiIndexScreen: () => import('./devices/list/DeviceListView'),
} satisfies Partial<ScreenLoaders>;

/**
 * Loads `screens.ts` only when it is needed. For browsers, the bundler adds the list of every screen's files to that
 * module, which would slow down the start.
 */
export const getScreenLoader: GetScreenLoader = name =>
  name === 'Login' || name === 'WoDeSheBeiIndexScreen'
    ? firstScreens[name]
    : () => import('./screens').then(({ screens }) => screens[name]());
