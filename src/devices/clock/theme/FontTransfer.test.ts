import { describe, expect, test } from 'vitest';

import { settings } from '../../../shell/settings';
import {
  confirmAlert,
  deviceScreenBelow,
  command,
  mocks,
  mac,
  openClockScreen,
  advanceTime,
  type HttpReply,
  takeClockCalls,
  setUpClockTests,
} from '../../../testing/clock';
import { takeToast } from '../../../testing/mocks';
import { Theme } from './Theme';

setUpClockTests();

describe('a font pack', () => {
  const successAnswer: HttpReply = [200, '{"err":0}'];
  const sendFontReport = (state: number, index: number, err: unknown = 0) =>
    mocks.broker.deliver(`PROWT${mac}`, JSON.stringify({ method: 'font_upload', state, index, err }));
  async function startTransfer(screen = openClockScreen(Theme, deviceScreenBelow()), IP = '10:0:0:60') {
    mocks.broker.deliver(`returnport${mac}`, JSON.stringify({ IP }));
    takeClockCalls();
    mocks.requests.length = 0;
    screen.fonts.confirmDownload(screen.fonts.state.fontList[1]!);
    confirmAlert();
    await advanceTime();
    return screen;
  }

  test('goes over HTTP file by file, where the clock answers at all', async () => {
    mocks.serve = ({ url }) => (url.endsWith('60/') ? [404, ''] : successAnswer);
    await startTransfer();
    const files = [16, 20, 24, 32, 45, 60, 80].flatMap((size, index) => [
      `/ding/font${size}.bin`,
      `http://10.0.0.60/upload?method=0&index=${index}&name=font`,
    ]);
    expect([mocks.requests, takeClockCalls(), takeToast()]).toEqual([
      ['http://10.0.0.60/', ...files],
      [],
      'Operation success',
    ]);
  });

  test.each<[string, HttpReply]>([
    ['font20', [200, '']],
    ['font20', [404, 'x']],
    ['index=1', [201, '{"err":0}']],
    ['index=1', [200, '{"err":"0"}']],
    ['index=1', [200, 'ok']],
    ['index=1', undefined],
  ])('fails for good where %s is answered with %j', async (urlPart, answer) => {
    mocks.serve = ({ url }) => (url.includes(urlPart) ? answer : successAnswer);
    await startTransfer();
    expect([mocks.requests.at(-1), takeClockCalls(), takeToast()]).toEqual([
      expect.stringContaining(urlPart),
      [],
      'Upgrade failed',
    ]);
  });

  test('never resumes once cancelled, also when the next run has begun', async () => {
    const downloads: ((served: HttpReply) => void)[] = [];
    mocks.serve = ({ url }) =>
      url.includes('font16') ? new Promise(resolve => downloads.push(resolve)) : successAnswer;
    const screen = await startTransfer();
    screen.fonts.endTransfer();
    await startTransfer(screen);
    downloads[0]!(successAnswer);
    await advanceTime(90_000);
    expect(mocks.requests.filter(url => url.includes('upload'))).toEqual([]);
    expect(screen.fonts.state).toMatchObject({ run: {}, fontIndex: 0, fontSecond: 1 });
  });

  test.each<[string, [state: number, index: number, err?: unknown][], number, string]>([
    ['seven files', [[3, 6]], 0, 'Operation success'],
    ['six files', [[3, 5]], 10_000, 'Operation success'],
    [
      'a seventh that hangs',
      [
        [3, 5],
        [2, 6],
      ],
      60_000,
      'Operation timeout',
    ],
    ['a first that hangs', [[2, 0]], 60_000, 'Operation timeout'],
    ['an error', [[2, 1, 5]], 0, 'Operation failed: state=2, err=5'],
    ['a failure', [[4, 1]], 0, 'Operation failed: state=4, err=0'],
  ])('is fetched by a clock out of reach: %s', async (_, allReports, silence, toast) => {
    mocks.serve = () => [500, ''];
    const { fonts } = await startTransfer();
    const first = `"${settings.makerSite}/morvilentafont/ding/font16.bin"`;
    expect(takeClockCalls()).toEqual([command('font_all', `${first},"index":0`)]);
    for (const report of allReports) sendFontReport(...report);
    await advanceTime(Math.max(0, silence - 1));
    expect(fonts.state.run !== undefined).toBe(silence > 0);
    await advanceTime(1);
    expect([fonts.state.run, takeToast()]).toEqual([undefined, toast]);
  });
});
