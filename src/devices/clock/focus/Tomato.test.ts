import { expect, test } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import { discardBrokerCalls } from '../../../testing/mocks';
import {
  confirmAlert,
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
  withReports,
} from '../../../testing/clock';
import { advanceTime } from '../../../testing/time';
import { Tomato } from './Tomato';
import { TomatoClock } from './TomatoClock';

setUpClockTests();

const plans = [
  ['Work', 25, 5, 1, 3],
  ['', 15, 0, 0, 0, 9],
];
const openPlans = withReports(() => openClockScreen(Tomato, subpageParams()), {
  tomatolist: plans,
  tomato: [0, 0, 0, 0, 0, 25, 1500],
});

testOpeningCalls([
  [
    'the plan list',
    () => openClockScreen(Tomato, subpageParams()),
    ['+PROWT 1', ...queryTexts('tomatolist', 'tomato')],
  ],
]);

testSentTexts([
  [
    'saving a plan',
    afterOpening(openPlans, screen => {
      screen.openEditDialog(1);
      screen.changePlan({ name: 'Read', focus: 20 });
      screen.savePlan();
    }),
    commandText('tomatoset', '["Read",20,0,0,0,9],"index":1'),
  ],
  [
    'starting another plan while no timer runs',
    afterOpening(openPlans, screen => screen.startPlan(1)),
    commandText('tomatofocus', 1),
  ],
  [
    'switching to another plan while the timer is paused',
    afterOpening(openPlans, screen => {
      sendReport('tomato', [1, 0, 0, 0, 0, 25, 600]);
      screen.startPlan(1);
      confirmAlert();
    }),
    commandText('tomatofocus', 1),
  ],
  ['closing the timer', afterOpening(openPlans, () => emit('getTomatoInfo')), ...queryTexts('tomatolist', 'tomato')],
]);

test('opens a running timer once, and only after the plans were reported', () => {
  const screen = openClockScreen(Tomato, subpageParams());
  const running = [2, 0, 0, 0, 1, 15, 600];
  sendReport('tomato', running);
  sendReport('tomatolist', plans);
  expect(screen.mockedNavigation.openedRoutes).toEqual([]);
  sendReport('tomato', running);
  sendReport('tomato', running);
  expect(screen.mockedNavigation.openedRoutes).toMatchObject([[expect.stringContaining('TomatoClock'), { index: 1 }]]);
});

test('saving a plan keeps the count that the clock has reported meanwhile, and the dialog then shows the saved values', () => {
  const screen = openPlans();
  screen.openEditDialog(0);
  screen.changePlan({ rest: 7 });
  sendReport('tomatolist', [['Work', 25, 5, 1, 4]]);
  discardBrokerCalls();
  screen.savePlan();
  screen.openEditDialog(0);
  expect([takeClockCalls(), screen.state.editItem?.rest]).toEqual([
    [commandText('tomatoset', '["Work",25,7,1,4],"index":0')],
    7,
  ]);
});

test('queries the plans if the clock does not confirm a change, but not while the edit dialog is open', async () => {
  const screen = openPlans();
  screen.openEditDialog(0);
  screen.changePlan({ focus: 50 });
  screen.savePlan();
  discardBrokerCalls();
  screen.openEditDialog(0);
  await advanceTime(10_000);
  expect(takeClockCalls()).toEqual([]);
  screen.state.editItem = undefined;
  await advanceTime(10_000);
  expect(takeClockCalls()).toEqual(queryTexts('tomatolist'));
  sendReport('tomatolist', plans);
  expect(screen.state.list[0]?.focus).toBe(25);
});

test('the user can start a plan again right after giving it up', () => {
  const screen = openClockScreen(Tomato, subpageParams());
  sendReport('tomatolist', plans);
  sendReport('tomato', [2, 0, 0, 0, 0, 25, 600]);
  const openTimer = () => openClockScreen(TomatoClock, screen.mockedNavigation.openedRoutes.at(-1)![1]!);
  openTimer().confirmStop();
  confirmAlert();
  discardBrokerCalls();
  screen.startPlan(0);
  openTimer();
  expect(takeClockCalls()).toContain(commandText('tomatoctl', 1));
});

test.each([
  ['paused', 1, 0],
  ['running', 2, 1],
])('asks before switching to another plan while the timer is %s', (_, state, openedTimers) => {
  const screen = openPlans();
  sendReport('tomato', [state, 0, 0, 0, 0, 25, 600]);
  screen.startPlan(1);
  expect([alerts[0]?.title, screen.mockedNavigation.openedRoutes.length]).toEqual([
    'Focusing on "Work". Do you want to switch?',
    openedTimers,
  ]);
});
