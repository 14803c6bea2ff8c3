/**
 * Setup for the tests of adding a device: a phone that is connected to the Wi-Fi "Home", and a back end with two
 * categories.
 */
import { afterEach, vi } from 'vitest';

import type { ScreenNavigation, Screen } from '../navigation/Screen';
import { permissions } from '../platform/permissions';
import { position } from '../platform/position';
import type { HotspotFlow, PermissionAnswer, PermissionName } from '../platform/phoneProtocol';
import { wifi } from '../platform/network/wifi';
import { alerts } from '../shell/alerts';
import { addListener } from '../shell/events';
import { globals } from '../shell/globals';
import { setLanguage } from '../shell/i18n';
import { mockBackEnd, mockNavigation, clearToasts } from './mocks';
import { flushPromises } from './time';

export const categories = [
  { businessId: 'c1', name: 'Home' },
  { businessId: 'c2', name: 'Shed' },
];
export const registrationPath = '/api/userDevice/createUserDevice';
export const signInExpired = { success: false, errorMsg: ['Please login again'] };

export const alertMessages = () => alerts.map(({ message }) => message);

const cleanups: (() => void)[] = [];
// `splice(0)` empties the shared array while handing over its entries, so a cleanup runs once and
// does not carry over into the next test. They run in the order they were added: the reload
// listener goes first, then the screens in the order they were opened.
afterEach(() => cleanups.splice(0).forEach(cleanup => cleanup()));

export function setUpProvisioningTest() {
  vi.useFakeTimers({ now: 1_700_000_000_000 });
  setLanguage('en');
  alerts.clear();
  clearToasts();
  // These values match the second entry of `categories`, so a test starts with "Shed" as the
  // current category rather than the first one in the list.
  Object.assign(globals, { dangQainFenZuId: 'c2', dangQainFenZuName: 'Shed' });
  // The mocks below read this object at the moment they are called, so a test can change a field
  // after the setup and the next call sees it.
  const phone = {
    ssid: 'Home' as string | null,
    band: '2.4' as '2.4' | '5',
    system: 'android' as HotspotFlow,
    permission: 'granted' as PermissionAnswer,
    isLocationOn: true,
    /** The only permission that the user refuses. */
    refusedPermission: undefined as PermissionName | undefined,
  };
  // The spread returns a copy: a result that a screen already holds stays as it was when the test
  // changes `phone` later.
  vi.spyOn(wifi, 'getCurrentNetwork').mockImplementation(async () => ({ ...phone }));
  vi.spyOn(wifi, 'getHotspotFlow').mockImplementation(async () => phone.system);
  vi.spyOn(position, 'isAvailable').mockImplementation(async () => phone.isLocationOn);
  // Gives one answer per name, in the order of the request. `refusedPermission` wins over
  // `permission`: if it is the second of two names and `permission` is 'granted', the result is
  // ['granted', 'denied'].
  vi.spyOn(permissions, 'request').mockImplementation(async names =>
    names.map(name => (name === phone.refusedPermission ? 'denied' : phone.permission)),
  );
  const backEnd = mockBackEnd({
    '/api/userDevice/getAllAddDeviceUserDeviceClassify': { result: categories },
    [registrationPath]: { successMsg: ['Added'] },
  });
  const onReload = vi.fn<() => void>();
  const reloadListener = addListener('refSheBeiFenLei', onReload);
  cleanups.push(() => reloadListener.remove());
  const returnData = vi.fn<() => void>();
  return {
    phone,
    backEnd,
    onReload,
    returnData,
    registrationTexts: () => backEnd.requests.filter(({ path }) => path === registrationPath).map(({ text }) => text),
    // `Args` is inferred from the constructor alone because of `NoInfer`, so wrong extra arguments
    // are type errors instead of widening the type. `params` is spread last and overrides the
    // defaults, including `returnData`.
    async open<S extends Screen, Args extends unknown[] = []>(
      Class: new (navigation: ScreenNavigation<never>, ...args: Args) => S,
      params: object = {},
      ...extraArgs: NoInfer<Args>
    ) {
      const navigation = mockNavigation({
        wifiSSID: 'Home',
        wifiPassword: 'secret',
        tianJiaSheBeiModel: 1,
        returnData,
        ...params,
      });
      const screen = new Class(navigation as never, ...extraArgs);
      screen.mount();
      cleanups.push(() => screen.unmount());
      await flushPromises();
      return { screen, navigation };
    },
  };
}
