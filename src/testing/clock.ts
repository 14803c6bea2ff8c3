/** Mocks a weather clock and opens its screens. */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import type { AlarmList } from '../devices/clock/alarms/AlarmList';
import type { ScreenNavigation, Screen } from '../navigation/Screen';
import { http, type HttpRequest } from '../platform/network/http';
import { HttpError } from '../platform/network/HttpError';
import { alerts, answerAlert } from '../shell/alerts';
import { setLanguage } from '../shell/i18n';
import { settings } from '../shell/settings';
import { takeBrokerCalls, mockBackEnd, mockBroker, mockNavigation, clearToasts, discardBrokerCalls } from './mocks';

export const mac = 'A4:C1:38:00:00:0C';
export const timeField = '"time":1700000000';
export const createDevice = (fields = {}) => ({
  macAddress: mac,
  businessId: 'b1',
  nickName: 'Clock',
  productBusinessId: 'p1',
  ...fields,
});
/** Route params of a subpage: they include the params of the clock's own screen. */
export const subpageParams = (deviceFields = {}) => ({ params: { shebeiValue: createDevice(deviceFields) } });

/** The status and body of a mocked HTTP response. `undefined` means that the request fails. */
export type HttpReply = [status: number, body: string] | undefined;
const createMocks = () => ({
  broker: mockBroker(),
  /** Returns the response to an HTTP request. By default, all requests fail. Tests may replace this function. */
  answerRequest: (() => undefined) as (request: HttpRequest) => HttpReply | Promise<HttpReply>,
  requests: [] as string[],
});
export const mocks = {} as ReturnType<typeof createMocks>;

/** Call this once at the top of a test file. */
export function setUpClockTests(): void {
  beforeEach(() => {
    vi.useFakeTimers({ now: 1_700_000_000_000 });
    setLanguage('en');
    Object.assign(mocks, createMocks());
    mockBackEnd();
    clearToasts();
    vi.spyOn(http, 'request').mockImplementation(async request => {
      mocks.requests.push(request.url.replace(`${settings.manufacturerSite}/morvilentafont`, ''));
      const [status, body] = (await mocks.answerRequest(request)) ?? [];
      if (!status) throw new HttpError('network');
      return { status, bytes: new TextEncoder().encode(body), text: () => body! };
    });
  });
}

export const takeClockCalls = () => takeBrokerCalls(mac);
export const sendReport = (method: string, param: unknown) =>
  mocks.broker.deliver(`PROWT${mac}`, JSON.stringify({ method, param }));
export const queryTexts = (...methods: string[]) => methods.map(method => `APPWT 1 {"method":"${method}"}`);
export const commandText = (method: string, param: string | number) =>
  `APPWT 1 {"method":"${method}","param":${param},${timeField}}`;
export const confirmAlert = () => answerAlert(alerts[0]!.buttons.at(-1));
/** Whether the screen is blocked because a command is running. */
export const isOverlayShown = ({ link }: { link: AlarmList['link'] }) => link.busy.state.kaiGuanZheZhao;

/** Opens a screen of the clock. It closes when the test ends. `extraArgs` follow the navigation in the constructor. */
export function openClockScreen<S extends Screen, Args extends unknown[]>(
  Class: new (navigation: ScreenNavigation<never>, ...args: Args) => S,
  params: object,
  ...extraArgs: Args
) {
  const navigation = mockNavigation<Record<string, unknown>>({ ...params });
  const screen = new Class(navigation as never, ...extraArgs);
  screen.mount();
  onTestFinished(() => screen.unmount());
  return Object.assign(screen, {
    mockedNavigation: navigation,
    callHeaderAction: (name: string) => (navigation.params[name] as () => void)(),
  });
}

/** Returns a function for `testSentTexts`. It opens a screen, discards the messages sent so far, and runs `act`. */
export function afterOpening<S>(openClock: () => S, act: (screen: S) => unknown) {
  return () => {
    const screen = openClock();
    discardBrokerCalls();
    act(screen);
  };
}
/** Returns a function that opens a screen and then delivers these reports, by method. */
export const withReports =
  <S>(openClock: () => S, reports: Record<string, unknown>) =>
  () => {
    const screen = openClock();
    for (const [method, param] of Object.entries(reports)) sendReport(method, param);
    return screen;
  };

/** Tests what a screen subscribes to and sends when it opens. */
export const testOpeningCalls = (
  rows: [screenName: string, openClock: () => unknown, expectedCalls: string[]][],
): void =>
  test.each(rows)('opening %s sends the expected queries', (_, openClock, expected) => {
    openClock();
    expect(takeClockCalls()).toEqual(expected);
  });

/** Tests what a screen sends when the user does something. */
export const testSentTexts = (rows: [action: string, act: () => void, ...expectedCalls: string[]][]): void =>
  test.each(rows)('%s: sends the expected texts', (_, act, ...expected) => {
    act();
    expect(takeClockCalls()).toEqual(expected);
  });
