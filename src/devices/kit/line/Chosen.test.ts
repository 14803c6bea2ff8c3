/*
 * Runs `Chosen` on a fake clock, with a mock for the question to the device. `choose` alters what
 * is shown and registers the choice; `told` passes a report through `after` and keeps the result
 * as shown, so every call builds on the ones before it. Times add up within a test.
 */
import { expect, test, vi } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { testPlace } from '../../../testing/desk';
import { Chosen } from './Chosen';

class Page extends Screen {}

/** A lamp's switch and level, as its page shows them. */
function open() {
  vi.useFakeTimers();
  const page = new Page(testPlace());
  page.begin();
  const ask = vi.fn();
  const chosen = new Chosen<'on' | 'level', number>(page, ask);
  const shown = { on: 0, level: 5 };
  return {
    shown,
    asked: () => ask.mock.calls.length,
    choose(name: 'on' | 'level', value: number) {
      shown[name] = value;
      chosen.made(name, value);
    },
    told(on: number, level = shown.level) {
      shown.on = chosen.after('on', on, shown.on);
      shown.level = chosen.after('level', level, shown.level);
      return [shown.on, shown.level];
    },
  };
}

test('a choice stands against what was under way, and is asked about until the device has told how things stand', () => {
  const { choose, told, asked } = open();
  choose('on', 1);
  vi.advanceTimersByTime(8000);
  choose('level', 9);
  expect(told(0, 5)).toEqual([1, 9]);
  vi.advanceTimersByTime(1999);
  expect(asked()).toBe(0);
  vi.advanceTimersByTime(1);
  // At 10,000 ms the switch's choice is in doubt, so the reported 0 wins and ends its questions.
  // The level, chosen at 8000, still stands at 9.
  expect([asked(), told(0, 5)]).toEqual([1, [0, 9]]);
  vi.advanceTimersByTime(18_000);
  // The level was asked about at 18,000 and 28,000 ms, which makes 3 with the switch's one
  // question.
  expect([asked(), told(0, 5)]).toEqual([3, [0, 5]]);
  vi.advanceTimersByTime(60_000);
  expect(asked()).toBe(3);
});

test("the question's answer does not undo a newer tap, and a confirmed or lost choice stands no more", () => {
  const { choose, told, asked, shown } = open();
  choose('on', 1);
  vi.advanceTimersByTime(10_000);
  choose('on', 0);
  choose('on', 1);
  expect([told(0), told(1), told(0)]).toEqual([
    [1, 5],
    [1, 5],
    [0, 5],
  ]);
  choose('level', 9);
  // Shows the old level again, as after a lost command: the choice of 9 no longer matches the
  // shown 5, so the reported 7 is taken.
  shown.level = 5;
  expect(told(0, 7)).toEqual([0, 7]);
  vi.advanceTimersByTime(60_000);
  expect(asked()).toBe(1);
});
