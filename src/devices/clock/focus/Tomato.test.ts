import { expect, test, vi } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import {
  confirmAlert,
  requestTexts,
  deviceScreenBelow,
  command,
  afterOpening,
  openClockScreen,
  sendReport,
  takeClockCalls,
  setUpClockTests,
  testOpenings,
  testSentTexts,
  withReports,
} from '../../../testing/clock';
import { Tomato } from './Tomato';
import { TomatoClock } from './TomatoClock';

setUpClockTests();

const plans = [
  ['Work', 25, 5, 1, 3],
  ['', 15, 0, 0, 0, 9],
];
const openPlans = withReports(() => openClockScreen(Tomato, deviceScreenBelow()), {
  tomatolist: plans,
  tomato: [0, 0, 0, 0, 0, 25, 1500],
});

testOpenings([
  ['plans', () => openClockScreen(Tomato, deviceScreenBelow()), ['+PROWT 1', ...requestTexts('tomatolist', 'tomato')]],
]);

testSentTexts([
  [
    'a plan with an emptied field',
    afterOpening(openPlans, screen => {
      screen.openEditDialog(1);
      screen.changePlan({ name: 'Read', focus: '' });
      screen.save();
    }),
    command('tomatoset', '["Read","",0,0,0,9],"index":1'),
  ],
  [
    'another plan',
    afterOpening(openPlans, screen => {
      screen.start(1);
      confirmAlert();
    }),
    command('tomatofocus', 1),
  ],
  ['the face closed', afterOpening(openPlans, () => emit('getTomatoInfo')), ...requestTexts('tomatolist', 'tomato')],
]);

test('a running timer opens its face once, and only when the plans are known', () => {
  const screen = openClockScreen(Tomato, deviceScreenBelow());
  const running = [2, 0, 0, 0, 1, 15, 600];
  sendReport('tomato', running);
  sendReport('tomatolist', plans);
  expect(screen.mockedNavigation.openedRoutes).toEqual([]);
  sendReport('tomato', running);
  sendReport('tomato', running);
  expect(screen.mockedNavigation.openedRoutes).toMatchObject([[expect.stringContaining('TomatoClock'), { index: 1 }]]);
});

test('a saved plan leaves alone what the clock has counted meanwhile, and opens as it was saved', () => {
  const screen = openPlans();
  screen.openEditDialog(0);
  screen.changePlan({ rest: 7 });
  sendReport('tomatolist', [['Work', 25, 5, 1, 4]]);
  takeClockCalls();
  screen.save();
  screen.openEditDialog(0);
  expect([takeClockCalls(), screen.state.editItem?.rest]).toEqual([
    [command('tomatoset', '["Work",25,7,1,4],"index":0')],
    7,
  ]);
});

test('a plan that the clock has missed is shown again as it stands there', async () => {
  const screen = openPlans();
  screen.openEditDialog(0);
  screen.changePlan({ focus: 50 });
  screen.save();
  takeClockCalls();
  screen.openEditDialog(0);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(takeClockCalls()).toEqual([]);
  screen.state.editItem = undefined;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(takeClockCalls()).toEqual(requestTexts('tomatolist'));
  sendReport('tomatolist', plans);
  expect(screen.state.list[0]?.focus).toBe(25);
});

test('a plan starts again right after it was given up', () => {
  const screen = openClockScreen(Tomato, deviceScreenBelow());
  sendReport('tomatolist', plans);
  sendReport('tomato', [2, 0, 0, 0, 0, 25, 600]);
  const openTimer = () => openClockScreen(TomatoClock, screen.mockedNavigation.openedRoutes.at(-1)![1]!);
  openTimer().stop();
  confirmAlert();
  takeClockCalls();
  screen.start(0);
  openTimer();
  expect(takeClockCalls()).toContain(command('tomatoctl', 1));
});

test('another plan than the current one is asked about first', () => {
  const screen = openPlans();
  screen.start(1);
  expect([alerts[0]?.title, screen.mockedNavigation.openedRoutes]).toEqual([
    'Focusing on "Work". Do you want to switch?',
    [],
  ]);
});
