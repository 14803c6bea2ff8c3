import { describe, expect, test } from 'vitest';

import { settings } from '../../../shell/settings';
import { agree, below, command, desk, mac, open, pass, type Served, steps, testClock } from '../../../testing/clock';
import { toasted } from '../../../testing/desk';
import { Theme } from './Theme';

testClock();

describe('a font pack', () => {
  const stored: Served = [200, '{"err":0}'];
  const reports = (state: number, index: number, err: unknown = 0) =>
    desk.broker.say(`PROWT${mac}`, JSON.stringify({ method: 'font_upload', state, index, err }));
  async function start(screen = open(Theme, below()), IP = '10:0:0:60') {
    desk.broker.say(`returnport${mac}`, JSON.stringify({ IP }));
    steps();
    desk.requests.length = 0;
    screen.fonts.choose(screen.fonts.state.fontList[1]!);
    agree();
    await pass();
    return screen;
  }

  test('goes over HTTP file by file, where the clock answers at all', async () => {
    desk.serve = ({ url }) => (url.endsWith('60/') ? [404, ''] : stored);
    await start();
    const files = [16, 20, 24, 32, 45, 60, 80].flatMap((size, index) => [
      `/ding/font${size}.bin`,
      `http://10.0.0.60/upload?method=0&index=${index}&name=font`,
    ]);
    expect([desk.requests, steps(), toasted()]).toEqual([['http://10.0.0.60/', ...files], [], 'Operation success']);
  });

  test.each<[string, Served]>([
    ['font20', [200, '']],
    ['font20', [404, 'x']],
    ['index=1', [201, '{"err":0}']],
    ['index=1', [200, '{"err":"0"}']],
    ['index=1', [200, 'ok']],
    ['index=1', undefined],
  ])('fails for good where %s is answered with %j', async (where, answer) => {
    desk.serve = ({ url }) => (url.includes(where) ? answer : stored);
    await start();
    expect([desk.requests.at(-1), steps(), toasted()]).toEqual([expect.stringContaining(where), [], 'Upgrade failed']);
  });

  test('never resumes once cancelled, also when the next run has begun', async () => {
    const downloads: ((served: Served) => void)[] = [];
    desk.serve = ({ url }) => (url.includes('font16') ? new Promise(resolve => downloads.push(resolve)) : stored);
    const screen = await start();
    screen.fonts.end();
    await start(screen);
    downloads[0]!(stored);
    await pass(90_000);
    expect(desk.requests.filter(url => url.includes('upload'))).toEqual([]);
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
  ])('is fetched by a clock out of reach: %s', async (_, all, after, toast) => {
    desk.serve = () => [500, ''];
    const { fonts } = await start();
    const first = `"${settings.makerSite}/morvilentafont/ding/font16.bin"`;
    expect(steps()).toEqual([command('font_all', `${first},"index":0`)]);
    for (const report of all) reports(...report);
    await pass(Math.max(0, after - 1));
    expect(fonts.state.run !== undefined).toBe(after > 0);
    await pass(1);
    expect([fonts.state.run, toasted()]).toEqual([undefined, toast]);
  });
});
