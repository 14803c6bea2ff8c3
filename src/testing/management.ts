/** Setup for the tests of categories, their devices and shares. */
import { beforeEach, vi } from 'vitest';

import { alerts } from '../shell/alerts';
import { addListener, type EventName } from '../shell/events';
import { setLanguage } from '../shell/i18n';
import { type BackEndRequest, mockBackEnd, clearToasts } from './mocks';

export const userDevicePath = (name: string) => `/api/userDevice/${name}`;
export const signInExpired = { success: false, errorMsg: ['Please login again'] };
export const errorAnswer = { success: false, errorMsg: ['No'] };

export const homeCategory = { businessId: 'c1', name: 'Home' };
export const shedCategory = { businessId: 'c2', name: 'Shed' };
export const receivedCategory = { businessId: 'c3', name: '接收到的分享设备' };
export const devicesByCategory: Record<string, object[]> = {
  c1: [
    { businessId: '20', nickName: 'Lamp' },
    { businessId: '3', nickName: 'Fan' },
  ],
  c2: [{ businessId: '1', nickName: 'Pump' }],
};

/** Mocks a back end with two categories and a third for devices that others share. Records events of the app. */
export function mockCategories(answers: Parameters<typeof mockBackEnd>[0] = {}) {
  const events: string[] = [];
  const names: EventName[] = [
    'refGetSheBeiFenLei',
    'refFenLeiGuanLi',
    'refSheBeiFenLei',
    'refSheBeiFenLeiShanChuFenLei',
    'refSheBeiFenXiangToRen',
    'refSheBeiZaiXian',
    'getSheBeiFenXiangToRen',
  ];
  for (const name of names) addListener(name, () => void events.push(name));
  const backEnd = mockBackEnd({
    [userDevicePath('getAllUserDeviceClassify')]: { result: [homeCategory, shedCategory, receivedCategory] },
    [userDevicePath('getDevicesByClassifyId')]: ({ query }: BackEndRequest) => ({
      result: devicesByCategory[query.classifyId!] ?? [],
    }),
    ...answers,
  });
  const sentTexts = (name: string) =>
    backEnd.requests.filter(request => request.path === userDevicePath(name)).map(request => request.text);
  return { ...backEnd, events, sentTexts };
}

/** Delays the next response of one endpoint. */
export function delayNextAnswer(name: string, ms: number) {
  const originalFetch = fetch;
  let hasDelayed = false;
  vi.stubGlobal('fetch', async (address: string, init?: RequestInit) => {
    const answer = await originalFetch(address, init);
    if (!hasDelayed && address.includes(userDevicePath(name))) {
      hasDelayed = true;
      await new Promise(resolve => setTimeout(resolve, ms));
    }
    return answer;
  });
}

/** Call this once at the top of a test file. */
export function setUpManagementTests(): void {
  beforeEach(() => {
    vi.useFakeTimers();
    setLanguage('en');
    clearToasts();
    alerts.clear();
  });
}
