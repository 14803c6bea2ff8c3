import { beforeEach, expect, test, vi } from 'vitest';

import { phone } from '../../../platform/phone';
import { settings } from '../../../shell/settings';
import {
  queryTexts,
  subpageParams,
  commandText,
  mocks,
  mac,
  afterOpening,
  openClockScreen,
  sendReport,
  takeClockCalls,
  setUpClockTests,
  testOpeningCalls,
  testSentTexts,
} from '../../../testing/clock';
import { mockKeyboard, discardBrokerCalls } from '../../../testing/mocks';
import { advanceTime } from '../../../testing/time';
import { Theme } from './Theme';

setUpClockTests();

const openTheme = (more = {}) => openClockScreen(Theme, subpageParams(more));
let hideKeyboard: () => void;
beforeEach(() => {
  hideKeyboard = mockKeyboard();
});
const enterSpeed = (typed: string) =>
  afterOpening(openTheme, screen => {
    screen.speedEdit.changeText('speed', typed);
    hideKeyboard();
  });

testOpeningCalls([
  [
    'the theme settings',
    () => openClockScreen(Theme, subpageParams()),
    ['+PROWT 1', '+returnport 1', ...queryTexts('img', 'gif'), 'findport 1 {"method":"find"}'],
  ],
]);

testSentTexts([
  [
    'turning on the slide show',
    afterOpening(openTheme, screen => screen.setAutoPlay(true)),
    commandText('play_auto', 1),
  ],
  ['entering the speed 30', enterSpeed('30'), commandText('play_speed', 30)],
  ['entering the speed 5.9', enterSpeed('5.9'), commandText('play_speed', 5)],
  ['selecting an effect', afterOpening(openTheme, screen => screen.setEffect(3)), commandText('play_mode', 3)],
  ['selecting an animation', afterOpening(openTheme, screen => screen.setAnimation(2)), commandText('gif_switch', 2)],
  [
    'a report about an uploaded photo',
    afterOpening(openTheme, () => mocks.broker.deliver(`PROWT${mac}`, '{method:"img_upload",err:0}')),
    ...queryTexts('img'),
  ],
  ...['', '0', '31', '5x'].map((typed): [string, () => void] => [
    `entering the invalid speed "${typed}"`,
    enterSpeed(typed),
  ]),
]);

test.each<[unknown, string | undefined, boolean?]>([
  [[5, 1, 0, 3, 2, 9], '101000000', true],
  [[5, 1, 0, 3, 2], '101000000000', false],
  [[48, 1, 0, 3, 2, 4], '0000', true],
  [[4096], '0000000000001', false],
  [['x', 1], undefined, undefined],
])('parses the slots of the album %j as %s', (param, slots, selectable) => {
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
])('parses the reported address "%s" as "%s"', (IP, ip) => {
  const screen = openTheme({ productBusinessId: settings.products.jpegPhotoClockProductId });
  mocks.broker.deliver(`returnport${mac}`, JSON.stringify({ IP }));
  screen.openPhotoUpload(3);
  expect(screen.mockedNavigation.openedRoutes[0]?.[1]).toEqual({ imgIndex: 3, ip, isBin: false });
});

test('sends a confirmed deletion even if the screen has closed', async () => {
  const screen = openTheme();
  screen.state.delIndex = 0;
  screen.deletePhoto();
  screen.unmount();
  discardBrokerCalls();
  await advanceTime(600);
  expect(takeClockCalls()).toEqual(['APPWT 1 {"method":"img_del","param":0}']);
});

test('the animation editor can open web pages, but no other links', () => {
  const opened = vi.spyOn(phone, 'openUrl').mockResolvedValue();
  const screen = openTheme();
  for (const link of ['undefined', 'tel:110', 'intent://x', ' javascript:1', 'https://a/b'])
    screen.onEditorMessage(link);
  expect(opened.mock.calls).toEqual([['https://a/b']]);
});
