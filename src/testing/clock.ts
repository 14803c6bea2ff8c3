/** A weather clock that says what it is told to, and its screens opened as a person would. */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import type { AlarmList } from '../devices/clock/alarms/AlarmList';
import type { Place, Screen } from '../navigation/Screen';
import { http, type HttpRequest } from '../platform/network/http';
import { HttpError } from '../platform/network/httpError';
import { alerts, answerAlert } from '../shell/alerts';
import { speak } from '../shell/i18n';
import { settings } from '../shell/settings';
import { brokerSteps, testBackEnd, testBroker, testPlace, toasted } from './desk';

export const mac = 'A4:C1:38:00:00:0C';
export const time = '"time":1700000000';
export const device = (more = {}) => ({
  macAddress: mac,
  businessId: 'b1',
  nickName: 'Clock',
  productBusinessId: 'p1',
  ...more,
});
export const below = (more = {}) => ({ params: { shebeiValue: device(more) } });

/** The network: `serve` answers with a status and a body, or fails. */
export type Served = [status: number, body: string] | undefined;
const surroundings = () => ({
  broker: testBroker(),
  serve: (() => undefined) as (request: HttpRequest) => Served | Promise<Served>,
  requests: [] as string[],
});
export const desk = {} as ReturnType<typeof surroundings>;

/** Called once at the top of a test file. */
export function testClock(): void {
  beforeEach(() => {
    vi.useFakeTimers({ now: 1_700_000_000_000 });
    speak('en');
    Object.assign(desk, surroundings());
    testBackEnd();
    toasted();
    vi.spyOn(http, 'request').mockImplementation(async request => {
      desk.requests.push(request.url.replace(`${settings.makerSite}/morvilentafont`, ''));
      const [status, body] = (await desk.serve(request)) ?? [];
      if (!status) throw new HttpError('network');
      return { status, bytes: new TextEncoder().encode(body), text: () => body! };
    });
  });
}

export const steps = () => brokerSteps(mac);
export const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
export const says = (method: string, param: unknown) =>
  desk.broker.say(`PROWT${mac}`, JSON.stringify({ method, param }));
export const asked = (...methods: string[]) => methods.map(method => `APPWT 1 {"method":"${method}"}`);
export const command = (method: string, param: string | number) =>
  `APPWT 1 {"method":"${method}","param":${param},${time}}`;
export const agree = () => answerAlert(alerts[0]!.buttons.at(-1));
export const covered = ({ line }: { line: AlarmList['line'] }) => line.busy.state.kaiGuanZheZhao;

export function open<S extends Screen, Row extends unknown[]>(
  Class: new (place: Place<never>, ...row: Row) => S,
  params: object,
  ...row: Row
) {
  const place = testPlace<Record<string, unknown>>({ ...params });
  const screen = new Class(place as never, ...row);
  screen.begin();
  onTestFinished(() => screen.end());
  return Object.assign(screen, { seen: place, header: (call: string) => (place.params[call] as () => void)() });
}

/** Opens a screen, and forgets what that has sent. */
export function on<S>(opening: () => S, act: (screen: S) => unknown) {
  return () => {
    const screen = opening();
    steps();
    act(screen);
  };
}
export const withReports =
  <S>(opening: () => S, reports: Record<string, unknown>) =>
  () => {
    const screen = opening();
    for (const [method, param] of Object.entries(reports)) says(method, param);
    return screen;
  };

/** What a screen subscribes and asks when it opens. */
export const testOpenings = (rows: [string, () => unknown, string[]][]): void =>
  test.each(rows)('opening: %s', (_, opening, expected) => {
    opening();
    expect(steps()).toEqual(expected);
  });

/** What a screen sends for what is done on it. */
export const testTexts = (rows: [string, () => void, ...string[]][]): void =>
  test.each(rows)('texts out: %s', (_, act, ...expected) => {
    act();
    expect(steps()).toEqual(expected);
  });
