import { beforeEach, expect, test, vi } from 'vitest';

import { phone } from '../../../platform/phone';
import { settings } from '../../../shell/settings';
import {
  requestTexts,
  deviceScreenBelow,
  command,
  mocks,
  mac,
  afterOpening,
  openClockScreen,
  advanceTime,
  sendReport,
  takeClockCalls,
  setUpClockTests,
  testOpenings,
  testSentTexts,
} from '../../../testing/clock';
import { mockKeyboard } from '../../../testing/mocks';
import { Theme } from './Theme';

setUpClockTests();

const openTheme = (more = {}) => openClockScreen(Theme, deviceScreenBelow(more));
let hideKeyboard: () => void;
beforeEach(() => void (hideKeyboard = mockKeyboard()));
const enterSpeed = (typed: string) =>
  afterOpening(openTheme, screen => {
    screen.speedEdit.type('speed', typed);
    hideKeyboard();
  });

testOpenings([
  [
    'theme',
    () => openClockScreen(Theme, deviceScreenBelow()),
    ['+PROWT 1', '+returnport 1', ...requestTexts('img', 'gif'), 'findport 1 {"method":"find"}'],
  ],
]);

testSentTexts([
  ['auto play', afterOpening(openTheme, screen => screen.setAutoPlay(true)), command('play_auto', 1)],
  ['speed 5.9', enterSpeed('5.9'), command('play_speed', 5)],
  ['speed 30', enterSpeed('30'), command('play_speed', 30)],
  ['change-over', afterOpening(openTheme, screen => screen.setEffect(3)), command('play_mode', 3)],
  ['animation', afterOpening(openTheme, screen => screen.setAnimation(2)), command('gif_switch', 2)],
  [
    'a photo stored',
    afterOpening(openTheme, () => mocks.broker.deliver(`PROWT${mac}`, '{method:"img_upload",err:0}')),
    ...requestTexts('img'),
  ],
  ...['', '0', '31', '5x'].map((typed): [string, () => void] => [`speed "${typed}"`, enterSpeed(typed)]),
]);

test.each<[unknown, string | undefined, boolean?]>([
  [[5, 1, 0, 3, 2, 9], '101000000', true],
  [[5, 1, 0, 3, 2], '101000000000', false],
  [[48, 1, 0, 3, 2, 4], '0000', true],
  [[4096], '0000000000001', false],
  [['x', 1], undefined, undefined],
])('the album %j has the slots %s', (param, slots, selectable) => {
  const { state } = openTheme();
  sendReport('img', param);
  expect([state.album?.slots.map(Number).join(''), state.album?.mustSelectFirst]).toEqual([slots, selectable]);
});

test.each([
  ['10:0:0:60', '10.0.0.60'],
  ['10.0.0.060', '10.0.0.60'],
  ['10:0:0:256', ''],
  ['evil.example/x?', ''],
  ['1.2.3.4@evil', ''],
])('the answer "%s" gives the address "%s"', (IP, ip) => {
  const screen = openTheme({ productBusinessId: settings.products.jpegPhotoClockProductId });
  mocks.broker.deliver(`returnport${mac}`, JSON.stringify({ IP }));
  screen.openSlot(3);
  expect(screen.mockedNavigation.openedRoutes[0]?.[1]).toEqual({ imgIndex: 3, ip, isBin: false });
});

test('a confirmed deletion goes out also when the page has closed', async () => {
  const screen = openTheme();
  screen.state.delIndex = 0;
  screen.deletePhoto();
  screen.unmount();
  takeClockCalls();
  await advanceTime(600);
  expect(takeClockCalls()).toEqual(['APPWT 1 {"method":"img_del","param":0}']);
});

test('the picture editor can have web pages opened, and nothing else', () => {
  const opened = vi.spyOn(phone, 'open').mockResolvedValue();
  const screen = openTheme();
  for (const link of ['undefined', 'tel:110', 'intent://x', ' javascript:1', 'https://a/b'])
    screen.onEditorMessage(link);
  expect(opened.mock.calls).toEqual([['https://a/b']]);
});
