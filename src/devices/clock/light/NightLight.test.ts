import { expect, test } from 'vitest';

import { discardBrokerCalls } from '../../../testing/mocks';
import {
  queryTexts,
  subpageParams,
  commandText,
  afterOpening,
  openClockScreen,
  sendReport,
  takeClockCalls,
  setUpClockTests,
  testOpeningCalls,
  testSentTexts,
} from '../../../testing/clock';
import { advanceTime } from '../../../testing/time';
import { NightLight } from './NightLight';

setUpClockTests();

const openNightLight = (lightParams = [1, 0, 0, 33, 33, 33]) =>
  openClockScreen(NightLight, { ...subpageParams(), lightParams });

testOpeningCalls([['the night light', openNightLight, ['+PROWT 1', ...queryTexts('light')]]]);

testSentTexts([
  ['selecting an effect', afterOpening(openNightLight, screen => screen.setMode(2)), commandText('moonmode', 2)],
  ['turning off the light', afterOpening(openNightLight, screen => screen.onKaiguanPress()), commandText('lightsw', 0)],
  [
    'selecting a color',
    afterOpening(openNightLight, screen => screen.setColor({ h: -90.5, s: 49.9, v: 80 })),
    commandText('lightcolor', '[269,49,80]'),
  ],
]);

test('shows the reported color without sending it back', () => {
  const screen = openNightLight();
  discardBrokerCalls();
  sendReport('light', [0, 0, 3, 270, 33, 33]);
  sendReport('light', [0, 0, 3, 200, 50, 80]);
  expect(screen.state).toEqual({ lightOpen: false, mode: 3, color: { h: 200, s: 50, v: 80 } });
  expect(takeClockCalls()).toEqual([]);
});

test.each(['stays', 'leaves the page'])(
  'sends the first color at once, and the last one at the end of the second: the user %s',
  async userDecision => {
    const screen = openNightLight();
    discardBrokerCalls();
    for (const h of [10, 20, 30]) screen.setColor({ h, s: 10, v: 10 });
    // The reply to the first color must not replace the last one.
    sendReport('light', [1, 0, 0, 10, 10, 10]);
    expect([screen.state.color.h, takeClockCalls()]).toEqual([30, [commandText('lightcolor', '[10,10,10]')]]);
    if (userDecision !== 'stays') screen.unmount();
    await advanceTime(999);
    expect(takeClockCalls()).toEqual([]);
    await advanceTime(2000);
    expect(takeClockCalls()).toEqual([`APPWT 1 {"method":"lightcolor","param":[30,10,10],"time":1700000001}`]);
  },
);

test('sends no command before the state of the light is known', () => {
  const screen = openNightLight([0, 0, 0, 0, 0, 0]);
  discardBrokerCalls();
  sendReport('light', [1, 0]);
  screen.setColor({ h: 120, s: 100, v: 100 });
  screen.onKaiguanPress();
  expect([takeClockCalls(), screen.state.mode]).toEqual([[], undefined]);
});
