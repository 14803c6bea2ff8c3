/** The two screens that the app can start with, and the way to the code of all others. */
import type { GetLoader, ScreenLoaders } from './navigation/routeComponent';

export const firstScreens = {
  Login: () => import('./accounts/signIn/LoginView'),
  WoDeSheBeiIndexScreen: () => import('./devices/list/DeviceListView'),
} satisfies Partial<ScreenLoaders>;

/** For browsers the bundler writes the files of every screen into the whole table: too much to load at the start. */
export const getLoader: GetLoader = name =>
  name === 'Login' || name === 'WoDeSheBeiIndexScreen'
    ? firstScreens[name]
    : () => import('./screens').then(({ screens }) => screens[name]());
