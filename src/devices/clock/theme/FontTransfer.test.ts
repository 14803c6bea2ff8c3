import { describe, expect, test } from 'vitest';

import { settings } from '../../../shell/settings';
import {
  confirmAlert,
  subpageParams,
  commandText,
  mocks,
  mac,
  openClockScreen,
  type HttpReply,
  takeClockCalls,
  setUpClockTests,
} from '../../../testing/clock';
import { takeToast, discardBrokerCalls } from '../../../testing/mocks';
import { advanceTime, flushPromises } from '../../../testing/time';
import { Theme } from './Theme';

setUpClockTests();

describe('a font pack', () => {
  const successAnswer: HttpReply = [200, '{"err":0}'];
  const sendFontReport = (state: number, index: number, err: unknown = 0) =>
    mocks.broker.deliver(`PROWT${mac}`, JSON.stringify({ method: 'font_upload', state, index, err }));
  async function startTransfer(screen = openClockScreen(Theme, subpageParams()), IP = '10:0:0:60') {
    mocks.broker.deliver(`returnport${mac}`, JSON.stringify({ IP }));
    discardBrokerCalls();
    mocks.requests.length = 0;
    screen.fonts.confirmDownload(screen.fonts.state.fontList[1]!);
    confirmAlert();
    await flushPromises();
    return screen;
  }

  test('is uploaded file by file over HTTP if the clock responds, even with an error', async () => {
    mocks.answerRequest = ({ url }) => (url.endsWith('60/') ? [404, ''] : successAnswer);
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
  ])('fails without another attempt if the response for %s is %j', async (urlPart, answer) => {
    mocks.answerRequest = ({ url }) => (url.includes(urlPart) ? answer : successAnswer);
    await startTransfer();
    expect([mocks.requests.at(-1), takeClockCalls(), takeToast()]).toEqual([
      expect.stringContaining(urlPart),
      [],
      'Upgrade failed',
    ]);
  });

  test('does not continue after it was cancelled, even if another transfer has started', async () => {
    const downloads: ((served: HttpReply) => void)[] = [];
    mocks.answerRequest = ({ url }) =>
      url.includes('font16') ? new Promise(resolve => downloads.push(resolve)) : successAnswer;
    const screen = await startTransfer();
    screen.fonts.endTransfer();
    await startTransfer(screen);
    downloads[0]!(successAnswer);
    await advanceTime(90_000);
    expect(mocks.requests.filter(url => url.includes('upload'))).toEqual([]);
    expect(screen.fonts.state).toMatchObject({ transfer: {}, fontIndex: 0, fontSecond: 1 });
  });

  test.each<[string, [state: number, index: number, err?: unknown][], number, string]>([
    ['the clock reports seven files', [[3, 6]], 0, 'Operation success'],
    ['the clock reports only six files', [[3, 5]], 10_000, 'Operation success'],
    [
      'the seventh file hangs',
      [
        [3, 5],
        [2, 6],
      ],
      60_000,
      'Operation timeout',
    ],
    ['the first file hangs', [[2, 0]], 60_000, 'Operation timeout'],
    ['the clock reports an error code', [[2, 1, 5]], 0, 'Operation failed: state=2, err=5'],
    ['the clock reports the failed state', [[4, 1]], 0, 'Operation failed: state=4, err=0'],
  ])('is downloaded by a clock that the phone cannot reach: %s', async (_, allReports, silence, toast) => {
    mocks.answerRequest = () => [500, ''];
    const { fonts } = await startTransfer();
    const first = `"${settings.manufacturerSite}/morvilentafont/ding/font16.bin"`;
    expect(takeClockCalls()).toEqual([commandText('font_all', `${first},"index":0`)]);
    for (const report of allReports) sendFontReport(...report);
    await advanceTime(Math.max(0, silence - 1));
    expect(fonts.state.transfer !== undefined).toBe(silence > 0);
    await advanceTime(1);
    expect([fonts.state.transfer, takeToast()]).toEqual([undefined, toast]);
  });
});
