/** What the tests of adding a device share: a phone on the network "Home", and a back end with two categories. */
import { afterEach, vi } from 'vitest';

import type { Place, Screen } from '../navigation/Screen';
import { permissions } from '../platform/permissions';
import type { HotspotFlow, PermissionAnswer } from '../platform/phoneWire';
import { wifi } from '../platform/network/wifi';
import { alerts } from '../shell/alerts';
import { addListener } from '../shell/events';
import { globals } from '../shell/globals';
import { speak } from '../shell/i18n';
import { testBackEnd, testPlace } from './desk';
import { toasts } from '../widgets/overlay/overlays';

export const categories = [
  { businessId: 'c1', name: 'Home' },
  { businessId: 'c2', name: 'Shed' },
];
export const registration = '/api/userDevice/createUserDevice';
export const refusal = { success: false, errorMsg: ['Please login again'] };

export const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
export const alerted = () => alerts.map(({ message }) => message);

const ends: (() => void)[] = [];
afterEach(() => ends.splice(0).forEach(end => end()));

export function testAdding() {
  vi.useFakeTimers({ now: 1_700_000_000_000 });
  speak('en');
  alerts.clear();
  toasts.middle = undefined;
  Object.assign(globals, { dangQainFenZuId: 'c2', dangQainFenZuName: 'Shed' });
  const phone = {
    ssid: 'Home' as string | null,
    band: '2.4' as '2.4' | '5',
    system: 'android' as HotspotFlow,
    permission: 'granted' as PermissionAnswer,
  };
  vi.spyOn(wifi, 'current').mockImplementation(async () => ({ ...phone }));
  vi.spyOn(wifi, 'hotspotFlow').mockImplementation(async () => phone.system);
  vi.spyOn(permissions, 'ask').mockImplementation(async names => names.map(() => phone.permission));
  const backEnd = testBackEnd({
    '/api/userDevice/getAllAddDeviceUserDeviceClassify': { result: categories },
    [registration]: { successMsg: ['Added'] },
  });
  const reloads = vi.fn<() => void>();
  const listening = addListener('refSheBeiFenLei', reloads);
  ends.push(() => listening.remove());
  const returnData = vi.fn<() => void>();
  return {
    phone,
    backEnd,
    reloads,
    returnData,
    registered: () => backEnd.asked.filter(({ path }) => path === registration).map(({ text }) => text),
    async open<S extends Screen, Row extends unknown[] = []>(
      Class: new (place: Place<never>, ...row: Row) => S,
      params: object = {},
      ...row: NoInfer<Row>
    ) {
      const place = testPlace({
        wifiSSID: 'Home',
        wifiPassword: 'secret',
        tianJiaSheBeiModel: 1,
        returnData,
        ...params,
      });
      const screen = new Class(place as never, ...row);
      screen.begin();
      ends.push(() => screen.end());
      await pass();
      return { screen, place };
    },
  };
}
