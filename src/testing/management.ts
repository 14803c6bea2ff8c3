/** What the tests of categories, their devices and shares have in common: a back end with two categories, and who hears of a change. */
import { beforeEach, vi } from 'vitest';

import { alerts } from '../shell/alerts';
import { addListener, type EventName } from '../shell/events';
import { speak } from '../shell/i18n';
import { toasts } from '../widgets/overlay/overlays';
import { type Asked, testBackEnd } from './desk';

export const path = (name: string) => `/api/userDevice/${name}`;
export const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
export const signInAgain = { success: false, errorMsg: ['Please login again'] };
export const refusal = { success: false, errorMsg: ['No'] };

export const home = { businessId: 'c1', name: 'Home' };
export const shed = { businessId: 'c2', name: 'Shed' };
export const received = { businessId: 'c3', name: '接收到的分享设备' };
export const inside: Record<string, object[]> = {
  c1: [
    { businessId: '20', nickName: 'Lamp' },
    { businessId: '3', nickName: 'Fan' },
  ],
  c2: [{ businessId: '1', nickName: 'Pump' }],
};

/** A back end with two categories and one for received devices, and a record of the events. */
export function desk(answers: Parameters<typeof testBackEnd>[0] = {}) {
  const told: string[] = [];
  const names: EventName[] = [
    'refGetSheBeiFenLei',
    'refFenLeiGuanLi',
    'refSheBeiFenLei',
    'refSheBeiFenLeiShanChuFenLei',
    'refSheBeiFenXiangToRen',
    'refSheBeiZaiXian',
    'getSheBeiFenXiangToRen',
  ];
  for (const name of names) addListener(name, () => void told.push(name));
  const backEnd = testBackEnd({
    [path('getAllUserDeviceClassify')]: { result: [home, shed, received] },
    [path('getDevicesByClassifyId')]: ({ query }: Asked) => ({ result: inside[query.classifyId!] ?? [] }),
    ...answers,
  });
  const sent = (name: string) => backEnd.asked.filter(one => one.path === path(name)).map(one => one.text);
  return { ...backEnd, told, sent };
}

/** The next answer of one path comes this much later. */
export function late(name: string, ms: number) {
  const fast = fetch;
  let waits = true;
  vi.stubGlobal('fetch', async (address: string, init?: RequestInit) => {
    const answer = await fast(address, init);
    if (waits && address.includes(path(name))) {
      waits = false;
      await new Promise(resolve => setTimeout(resolve, ms));
    }
    return answer;
  });
}

/** Called once at the top of a test file. */
export function testManagement(): void {
  beforeEach(() => {
    vi.useFakeTimers();
    speak('en');
    toasts.middle = undefined;
    alerts.clear();
  });
}
