import { beforeEach, expect, test, vi } from 'vitest';

import { phone } from '../../../platform/phone';
import { settings } from '../../../shell/settings';
import {
  asked,
  below,
  command,
  desk,
  mac,
  on,
  open,
  pass,
  says,
  steps,
  testClock,
  testOpenings,
  testTexts,
} from '../../../testing/clock';
import { testKeyboard } from '../../../testing/desk';
import { Theme } from './Theme';

testClock();

const theme = (more = {}) => open(Theme, below(more));
let hideKeyboard: () => void;
beforeEach(() => void (hideKeyboard = testKeyboard()));
const speed = (typed: string) =>
  on(theme, screen => {
    screen.speed.type('speed', typed);
    hideKeyboard();
  });

testOpenings([
  [
    'theme',
    () => open(Theme, below()),
    ['+PROWT 1', '+returnport 1', ...asked('img', 'gif'), 'findport 1 {"method":"find"}'],
  ],
]);

testTexts([
  ['auto play', on(theme, screen => screen.switchAutoPlay(true)), command('play_auto', 1)],
  ['speed 5.9', speed('5.9'), command('play_speed', 5)],
  ['speed 30', speed('30'), command('play_speed', 30)],
  ['change-over', on(theme, screen => screen.chooseEffect(3)), command('play_mode', 3)],
  ['animation', on(theme, screen => screen.chooseAnimation(2)), command('gif_switch', 2)],
  ['a photo stored', on(theme, () => desk.broker.say(`PROWT${mac}`, '{method:"img_upload",err:0}')), ...asked('img')],
  ...['', '0', '31', '5x'].map((typed): [string, () => void] => [`speed "${typed}"`, speed(typed)]),
]);

test.each<[unknown, string | undefined, boolean?]>([
  [[5, 1, 0, 3, 2, 9], '101000000', true],
  [[5, 1, 0, 3, 2], '101000000000', false],
  [[48, 1, 0, 3, 2, 4], '0000', true],
  [[4096], '0000000000001', false],
  [['x', 1], undefined, undefined],
])('the album %j has the slots %s', (param, slots, selectable) => {
  const { state } = theme();
  says('img', param);
  expect([state.album?.slots.map(Number).join(''), state.album?.selectable]).toEqual([slots, selectable]);
});

test.each([
  ['10:0:0:60', '10.0.0.60'],
  ['10.0.0.060', '10.0.0.60'],
  ['10:0:0:256', ''],
  ['evil.example/x?', ''],
  ['1.2.3.4@evil', ''],
])('the answer "%s" gives the address "%s"', (IP, ip) => {
  const screen = theme({ productBusinessId: settings.products.jpegPhotoClockProductId });
  desk.broker.say(`returnport${mac}`, JSON.stringify({ IP }));
  screen.openSlot(3);
  expect(screen.seen.opened[0]?.[1]).toEqual({ imgIndex: 3, ip, isBin: false });
});

test('a confirmed deletion goes out also when the page has closed', async () => {
  const screen = theme();
  screen.state.delIndex = 0;
  screen.deletePhoto();
  screen.end();
  steps();
  await pass(600);
  expect(steps()).toEqual(['APPWT 1 {"method":"img_del","param":0}']);
});

test('the picture editor can have web pages opened, and nothing else', () => {
  const opened = vi.spyOn(phone, 'open').mockResolvedValue();
  const screen = theme();
  for (const link of ['undefined', 'tel:110', 'intent://x', ' javascript:1', 'https://a/b']) screen.editorPosted(link);
  expect(opened.mock.calls).toEqual([['https://a/b']]);
});
