/*
 * Tests the fan controller and its curve editor through their functions and state, without
 * rendering a view. Fake timers and a fixed `Math.random` make the changing temperature and the
 * varying speeds predictable, so the tests can expect exact numbers. Screens are opened after the
 * fake timers are in place, so that their intervals obey `advanceTimersByTime`.
 */
import { beforeEach, expect, test, vi } from 'vitest';

import { openScreen } from '../../testing/mocks';
import { calcAutoDuty } from './curve';
import { CurveEditor } from './CurveEditor';
import { dutyToRpm, Fan, formatRunTime, pts } from './Fan';

beforeEach(() => void vi.useFakeTimers());
/**
 * With 0.5, the speeds are in the middle of their variation: 6000 at full duty, between the
 * extremes 5820 and 6180.
 */
const mockRandom = (r: number) => vi.spyOn(Math, 'random').mockReturnValue(r);

test('the duty cycle follows the curve, the speed of the fans varies, and the running time is formatted', () => {
  const temps = [29.9, 30, 37.5, 45, 52.5, 67.5, 75, 120];
  // 37.5 is halfway between the points at 30 and 45, so its duty cycle is 20 + 0.5 * (50 - 20) =
  // 35.
  expect(temps.map(temp => calcAutoDuty(pts, temp))).toEqual([0, 20, 35, 50, 65, 90, 100, 100]);
  mockRandom(0);
  expect([0, 0.1, 100].map(dutyToRpm)).toEqual([0, 0, 5820]);
  mockRandom(0.9999);
  expect([0, 0.1, 100].map(dutyToRpm)).toEqual([0, 26, 6180]);
  expect([307, 3599, 3600, 3661].map(formatRunTime)).toEqual(['05:07', '59:59', '01:00:00', '01:01:01']);
});

test('the temperature rises and falls between its limits, even with the power off, until the screen closes', () => {
  mockRandom(0.5);
  const fan = openScreen(Fan, {});
  fan.togglePower();
  const temps = Array.from({ length: 80 }, () => {
    vi.advanceTimersByTime(1500);
    return fan.state.currentTemp;
  });
  // Each sample moves by 3.5 here. 119.5 + 3.5 would pass the upper limit, so it stops at 120 and
  // turns. The fall to -50 takes 49 samples, the last one cut short.
  expect([...temps.slice(26, 29), ...temps.slice(75, 78)]).toEqual([119.5, 120, 116.5, -48, -50, -46.5]);
  expect(fan.state.tempHistory.map(({ t }) => t)).toEqual(temps.slice(-60));
  expect(fan.state).toMatchObject({ fans: [0, 0, 0, 0], runSeconds: 0 });
  fan.unmount();
  expect(vi.getTimerCount()).toBe(0);
});

test('the speed of the fans changes immediately with the mode, the slider and the power switch', () => {
  mockRandom(0.5);
  const fan = openScreen(Fan, {});
  const steps = [
    () => vi.advanceTimersByTime(799),
    () => vi.advanceTimersByTime(1),
    () => fan.setMode('manu'),
    () => fan.togglePower(),
    () => fan.updateManuDuty(37.4),
    () => fan.togglePower(),
  ];
  // The last four steps advance no timer, so a speed that waited for the next interval would fail.
  // 2244 is 37.4 % of 6000, and shows that a duty cycle set with the power off is kept.
  const speeds = steps.map(step => {
    step();
    return fan.state.fans[3];
  });
  expect(speeds).toEqual([1234, 0, 3000, 0, 0, 2244]);
  vi.advanceTimersByTime(2000);
  expect(fan.state.runSeconds).toBe(2);
});

// A temperature equal to the threshold is still normal. If both alarms apply, as with 25 between
// 20 and 30, the high one wins.
test.each([
  // high, low, temperature, status
  [60, 0, 60, '正常'],
  [0, -10, 0.1, '高温警报'],
  [60, 0, -0.1, '低温警报'],
  [20, 30, 25, '高温警报'],
])(
  'with the alarm thresholds %d and %d, a new sample of %d °C has the status %s',
  (highAlarm, lowAlarm, temp, status) => {
    const fan = openScreen(Fan, {});
    Object.assign(fan.state, { highAlarm, lowAlarm });
    expect(fan.state.statusText).toBe('正常');
    fan.pushTemp(temp);
    expect(fan.state.statusText).toBe(status);
    Object.assign(fan.state, { highAlarmOn: false, lowAlarmOn: false });
    fan.pushTemp(temp);
    expect(fan.state.statusText).toBe('正常');
  },
);

test('the editor changes a copy of the curve, and uses a default curve if it does not get four points', () => {
  const editor = openScreen(CurveEditor, { pts, minRpm: 0 });
  editor.updatePt(1, 'duty', 150);
  // The duty cycle of 150 is stored without a limit, and a `minRpm` of 0 is not replaced by the
  // default of 20.
  expect([editor.state.pts[1], pts[1], editor.state.minRpm]).toEqual([
    { temp: 45, duty: 150 },
    { temp: 45, duty: 50 },
    0,
  ]);
  const { state } = openScreen(CurveEditor, { pts: pts.slice(1) });
  expect([state.pts[1], state.minRpmEn, state.minRpm]).toEqual([{ temp: 45, duty: 70 }, false, 20]);
});
