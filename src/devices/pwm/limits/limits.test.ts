import { expect, test } from 'vitest';

import { emit } from '../../../shell/events';
import { mqttInit } from '../../../shell/links/mqtt';
import { samples, setUpGeneratorTests } from '../../../testing/generator';
import { leaveAppFor } from '../../../testing/leaveApp';
import { flushPromises } from '../../../testing/time';
import { dual, type GeneratorKind, single } from '../generatorKinds';

const { mocks, sendReport, openGenerator, takeOutcome } = setUpGeneratorTests();

function openLimits(kind: GeneratorKind, channel = 0, limits: unknown = samples[kind.name].limits) {
  const page = openGenerator(kind).openLimits(channel);
  sendReport('CH-SETTING', limits);
  takeOutcome();
  return {
    page,
    getBoxTexts: () => page.ranges.flatMap(({ bounds }) => bounds.map(({ text }) => text)).join(' '),
    /** Without `typed`, this confirms the value that the keypad shows when it opens. */
    enterLimit(box: number, typed?: string, unit?: string) {
      const range = page.ranges[Math.floor(box / 2)]!;
      page.editBound(range, range.bounds[box % 2]!);
      page.keypad.handleConfirm(typed ?? page.keypad.state.request!.value!, unit);
      expect(page.keypad.state.request).toBeUndefined();
      return takeOutcome();
    },
  };
}

test('each command contains all changes that are not confirmed yet, and the boxes show them after the next report', () => {
  const { page, getBoxTexts, enterLimit } = openLimits(dual, 1);
  expect(enterLimit(0, '10', 'KHz')).toBe('Lower limit must be below upper limit');
  expect(enterLimit(1, '', 'KHz')).toBe('Cannot be empty');
  expect(enterLimit(2, '95.1')).toBe('Lower limit must be below upper limit');
  expect(enterLimit(3, '120')).toBe('Value Out Of Range!');
  expect(enterLimit(2, '6')).toBe('CH2-SETTING [1,100,2,100,60,950,2,33]');
  expect(enterLimit(0, '50', 'Hz')).toBe('CH2-SETTING [0,50,2,100,60,950,2,33]');
  expect(enterLimit(1, '100', 'Hz')).toBe('CH2-SETTING [0,50,0,100,60,950,2,33]');
  expect(getBoxTexts()).toBe('1KHz 10KHz 5 95');
  // The reply to the first command arrives after the other commands were sent.
  sendReport('CH-SETTING', samples.dual.limits);
  expect(enterLimit(3, '90')).toBe('CH2-SETTING [0,50,0,100,60,900,2,33]');
  for (let answer = 2; answer <= 4; answer++) sendReport('CH-SETTING', samples.dual.limits);
  page.setAnalogControl(0);
  page.setAnalogMax(3.4);
  expect(takeOutcome()).toBe('CH2-SETTING [1,100,2,100,50,950,0,33] CH2-SETTING [1,100,2,100,50,950,0,34]');
  expect(page.limits).toMatchObject({ analogControlMode: 2, analogMax: 34 });
});

test('with one channel, pulse durations are checked, and a frequency outside the range of its gear stays unchanged', () => {
  const { getBoxTexts, enterLimit } = openLimits(single, 0, [1, 7, 3, 200, '1', 1000, 0, 33, 100, 65_535, 100, 2000]);
  expect(getBoxTexts()).toBe('0.07KHz 200KHz 0.1 100 0.1 65.535 0.1 2');
  expect(enterLimit(4, '65.536')).toBe('Value Out Of Range!');
  expect(enterLimit(7, '0.099')).toBe('Lower limit must be below upper limit');
  for (const [box, typed] of [[0], [1], [2, '0'], [3, '-'], [5, '1.001'], [6, '']] as const) enterLimit(box, typed);
  expect(enterLimit(7, '65.535')).toBe('CH-SETTING [0,70,3,200,0,1000,0,33,100,1001,100,65535]');
});

test.each([
  ['on an iPhone, if the command was lost', 'iPhone', false, false],
  ['on Android, if it was made right after a reconnect', 'Android', true, false],
  ['on an iPhone, if the user taps before the app is connected again', 'iPhone', false, true],
] as const)(
  'a change is not sent again when the user returns to the app after an hour: %s',
  async (_, phone, isAfterReconnect, tapsBeforeReconnect) => {
    const { page, enterLimit } = openLimits(dual);
    const [first, second] = samples.dual.limits;
    const reportDuty = (duty: number) => sendReport('CH-SETTING', [first!.with(5, duty), second]);
    if (isAfterReconnect) {
      emit('mqttChongLian');
      reportDuty(1000);
      takeOutcome();
    }
    expect(enterLimit(3, '60')).toBe('CH1-SETTING [0,1,3,150,1,600,0,50]');
    if (isAfterReconnect) reportDuty(600);
    leaveAppFor(phone, 3_600_000);
    mocks.broker.isConnected = false;
    if (tapsBeforeReconnect) page.setAnalogControl(1);
    else mqttInit();
    await flushPromises();
    takeOutcome();
    reportDuty(900);
    const ownCommand = 'CH1-SETTING [0,1,3,150,1,900,1,50]';
    expect([page.limits?.dutyUpper, takeOutcome()]).toEqual([900, tapsBeforeReconnect ? ownCommand : '']);
    page.setAnalogControl(1);
    expect(takeOutcome()).toBe(ownCommand);
  },
);

test('an old change is not sent with the next one if other limits were reported while the app was in the background', () => {
  const { page, enterLimit } = openLimits(dual);
  const [first, second] = samples.dual.limits;
  emit('mqttChongLian');
  sendReport('CH-SETTING', samples.dual.limits);
  enterLimit(3, '60');
  leaveAppFor('Android', 60_000, () => sendReport('CH-SETTING', [first!.with(5, 900), second]));
  takeOutcome();
  page.setAnalogControl(1);
  expect(takeOutcome()).toBe('CH1-SETTING [0,1,3,150,1,900,1,50]');
});

test('incomplete or invalid limits are ignored, so they are never sent back', () => {
  const [first, second] = samples.dual.limits;
  const { page } = openLimits(dual, 0, [first]);
  for (const broken of [second!.slice(1), [...second!.slice(1), 'x'], [null, ...second!.slice(1)]])
    sendReport('CH-SETTING', [first, broken]);
  sendReport('CH-SETTING', 0);
  page.setAnalogControl(1);
  expect([page.limits, takeOutcome()]).toEqual([undefined, '']);
  expect(openLimits(single, 0, first).page.limits).toBeUndefined();
});
