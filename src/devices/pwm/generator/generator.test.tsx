/*
 * Drives a `Generator` with made-up reports and checks what it shows and what it sends. Reports
 * reach the screen object through a fake broker, as lists whose positions are called slots here; a
 * test overrides single slots of a sample. Some tests render `GeneratorView` and compare its whole
 * text, while others call the screen object without a view. `takeOutcome` returns what an action
 * led to, either the commands sent or the message shown, and an empty string if there was neither.
 * Time passes only when a test advances the timers.
 */
import { act, cleanup, fireEvent, render, screen as page } from '@testing-library/react';
import { observer } from 'mobx-react-lite';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { expect, onTestFinished, test, vi } from 'vitest';

import { takeBrokerCalls } from '../../../testing/mocks';
import { WaveBar } from '../../../widgets/charts/live/WaveBar';
import { DragSlider } from '../../../widgets/slider/DragSlider';
import { dual, type GeneratorKind, single } from '../generatorKinds';
import { mac, samples, setUpGeneratorTests } from '../../../testing/generator';
import type { Generator } from './Generator';
import { GeneratorView } from './GeneratorView';
import type { ValueName } from './valueRows';

// With `spy`, the real component still renders and its calls are recorded. The last test counts
// these calls as redraws.
vi.mock('../../../widgets/charts/live/WaveBar', { spy: true });
vi.mock('../../../widgets/slider/DragSlider', { spy: true });

const { mocks, sendReport, openGenerator, takeOutcome } = setUpGeneratorTests();
/**
 * Lets the tables below name a kind by a word, which then also appears in the test title.
 */
const kinds = { dual, single };

/** Finds the first panel with this value of a channel, in any mode. */
const findPanel = (screen: Generator, channel: number, name: ValueName) =>
  screen.modes
    .flatMap(({ rows }) => rows.flat())
    .find(panel => panel.channel === channel - 1 && panel.values.includes(name))!;

/**
 * Opens a generator, reports the sample with the given slots replaced, and only then renders, so
 * the page starts with its values and not with the waiting view.
 */
function renderGenerator(kind: GeneratorKind, slots?: Record<number, unknown>) {
  const { screen, reportSample } = openGenerator(kind);
  reportSample(slots);
  // The view is exported as a plain function, so without this wrapper it would not follow changes
  // of the online state.
  const View = observer(GeneratorView);
  render(
    <SafeAreaInsetsContext value={{ top: 0, left: 0, right: 0, bottom: 0 }}>
      <View screen={screen} />
    </SafeAreaInsetsContext>,
  );
  // Removes the page even if the test fails. A test that renders twice must also call `cleanup` in
  // between, since `getByTestId` fails if it finds two pages.
  onTestFinished(cleanup);
  return {
    getText: () => page.getByTestId('generator').textContent,
    getActiveSwitches: () => page.getAllByRole('switch', { checked: true }).map(({ dataset }) => dataset['testid']),
    // Merges into the slots given at the start, not into those of the previous call. A slot
    // changed by one call is back at its first value in the next.
    reportChanges: (more: Record<number, unknown>) => act(() => reportSample({ ...slots, ...more })),
  };
}

// `textContent` joins all texts without separators, so `77K1` is the pulse count 77 followed by
// the lamp K1. The comparison with the full text also proves the order and that nothing else is
// shown.
test('shows each reported value in the right place', () => {
  const head = 'Auto start on power-upOFFONSTARTSTOP';
  const dualGenerator = renderGenerator(dual);
  const display = `${head}CH13.30vPulse 77K1CH2-.--vPulse 88K2O1Time: 01:00O2IndepSyncComp`;
  expect(dualGenerator.getText()).toBe(
    `${display}CH1Freq20.0KHzDuty80.0%Pulse5RunningCH2Freq1.50KHzDuty50.6%Pulse6Disable`,
  );
  // START and STOP are missing here because they have the role `radio`, and the lamps because they
  // are images.
  expect(dualGenerator.getActiveSwitches()).toEqual(['DEVICE', 'O2', 'CH1-EN', 'CH2-FSW']);
  // Slot 3 is the work mode and slot 1 the run state. With a run state of 0, the enabled channel 1
  // reads Preparing, while the disabled channel 2 still reads Disable.
  dualGenerator.reportChanges({ 1: 0, 3: 1 });
  expect(dualGenerator.getText()).toBe(
    `${display}Shared freq (A\u00a0=\u00a0B)Shared freq (A\u00a0=\u00a0B)20.0KHzPhase offset (B relative to A)45°` +
      'CH1Duty80.0%Phase10°Pulse5PreparingCH2Duty50.6%Phase90°Pulse6Disable',
  );
  // Slot 1 is not repeated, so it has its sample value again and the button reads Running.
  dualGenerator.reportChanges({ 3: 2 });
  expect(dualGenerator.getText()).toBe(
    `${display}Complementary output (B\u00a0=\u00a0¬A)Freq20.0KHzDuty80.0%Dead time12nsPulse5Running`,
  );
  // Mode 3 has no panels, so only the part above them is left.
  dualGenerator.reportChanges({ 3: 3 });
  expect(dualGenerator.getText()).toBe(display);
  cleanup();

  // With one channel, the label CH1 is absent from the display and both lamps follow the pulse
  // count.
  const singleGenerator = renderGenerator(single);
  expect(singleGenerator.getText()).toBe(
    `${head}12.34vPulse 77K1K2O1Time: 00:01O2NormalFinePulse输出参数正脉冲01.500秒负脉冲00.005秒Pulse6`,
  );
  expect(singleGenerator.getActiveSwitches()).toEqual(['PON', 'DEVICE', 'O1', 'CH1-FSW']);
});

test('shows that the generator is offline instead of its last state', () => {
  const { getText } = renderGenerator(dual);
  const reportPresence = (isOnLine: boolean) =>
    act(() => mocks.broker.deliver(`returnisonline${mac}`, JSON.stringify({ isOnLine })));
  act(() => void vi.advanceTimersByTime(10_000));
  reportPresence(false);
  act(() => void vi.advanceTimersByTime(1000));
  // An exact match: neither the controls nor any old value may remain beside the message.
  expect(getText()).toBe('The device is offline and can not operate on it');
  reportPresence(true);
  // The test sends no new status report after the return, so the values are those that the screen
  // has kept.
  expect(getText()).toContain('Freq20.0KHz');
});

test('keeps the firmware version of the Wi-Fi module for the settings page if a report has none', () => {
  const { screen, navigation } = openGenerator(dual);
  // The second message has no version. It must not erase the one from the first.
  for (const text of ['{"isOnLine":true,"version":"V1.3.3"}', '{"isOnLine":false}'])
    mocks.broker.deliver(`returnisonline${mac}`, text);
  vi.advanceTimersByTime(2000);
  screen.gengDuoCaoZuo();
  expect(navigation.openedRoutes[0]![1]).toMatchObject({ guJianVersion: 'V1.3.3' });
});

test('waits for the status and all limits, ignores reports without a list, and shows invalid values as 0', () => {
  const { screen } = openGenerator(dual);
  const [first, second] = samples.dual.limits;
  // The second list is too short to count as limits, so the screen is still not loaded after the
  // status below.
  sendReport('CH-SETTING', [first, [1, 100, 2]]);
  // Numbers may come as text, with spaces, or as `true`, which counts as 1. `null`, `x` and
  // `1e999`, which overflows to infinity, become 0. Slots after the end of the list, such as the
  // run time, are 0 too.
  sendReport('pwm_return', ['1', true, null, 'x', '1e999', ' 7 ']);
  // A report without a list changes nothing: the frequency value 7 from the report before is still
  // there at the end.
  sendReport('pwm_return', undefined);
  expect(screen.isLoaded).toBe(false);
  // Limits sent as text are converted: the upper duty limit of channel 2 is the number 950, not a
  // string.
  sendReport('CH-SETTING', [first!.map(() => 'x'), second!.map(String)]);
  expect(screen.isLoaded).toBe(true);
  expect(screen.state.limits.map(limits => limits?.dutyUpper)).toEqual([1000, 950]);
  expect(screen.sheBeiData).toMatchObject({ power: 1, runState: 1, autoStart: 0, workMode: 0, runTime: 0 });
  expect(screen.channels).toMatchObject([{ freqRange: 0, freqValue: 7 }, { dutyCycle: 0 }]);
});

// Each row gives the kind, the channel counted from 1, the value, the typed text, its unit, and
// the command or message expected. A frequency is sent as a pair of gear and count: 1.15 KHz is
// `[1,115]` in steps of 0.01 KHz, 12.5 KHz is `[2,125]` in steps of 0.1 KHz, 150 KHz is `[3,150]`
// in whole KHz, and 500 Hz is `[0,500]`. Pulse widths typed in seconds are sent in milliseconds,
// so `01.001` becomes 1001. A lone minus sign counts as empty, and `-0` is sent as 0.
test.each([
  ['dual', 1, 'frequency', '1.15', 'KHz', 'CH1-FREQ [1,115]'],
  ['dual', 1, 'frequency', '12.5', 'KHz', 'CH1-FREQ [2,125]'],
  ['dual', 1, 'frequency', '150', 'KHz', 'CH1-FREQ [3,150]'],
  ['dual', 1, 'frequency', '', 'KHz', 'Cannot be empty'],
  ['dual', 1, 'sharedFrequency', '500', 'Hz', 'CH1-FREQ [0,500]'],
  ['dual', 2, 'frequency', '500', 'Hz', '只能在1KHz与10KHz之间'],
  ['dual', 2, 'frequency', '10.0', 'KHz', 'CH2-FREQ [2,100]'],
  ['dual', 1, 'duty', '12.3', '%', 'CH1-DUTY 123'],
  ['dual', 1, 'duty', '-', '%', 'Cannot be empty'],
  ['dual', 2, 'duty', '95.1', '%', '只能在5与95之间'],
  ['dual', 2, 'phase', '-0', '°', 'CH2-PHASE 0'],
  ['dual', 1, 'phaseShift', '360', '°', 'PHASEOFFSET 360'],
  ['dual', 1, 'phaseShift', '361', '°', 'Only between 0 and 360'],
  ['dual', 1, 'deadTime', '999', '', 'DEADTIME 999'],
  ['dual', 1, 'deadTime', '0.', '', 'Only between 1 and 999'],
  ['dual', 2, 'pulseCount', '', '', 'Cannot be empty'],
  ['single', 1, 'pulseCount', '60001', '', 'Only between 0 and 60000'],
  ['single', 1, 'positivePulse', '01.001', '秒', 'P_PULSE 1001'],
  ['single', 1, 'positivePulse', '10.5', '秒', '只能在0.001与10之间'],
  ['single', 1, 'negativePulse', '2', '秒', 'N_PULSE 2000'],
] as const)('%s, channel %d, %s: entering "%s" %s leads to %s', (kind, channel, name, typed, unit, result) => {
  const { screen, reportSample } = openGenerator(kinds[kind]);
  reportSample();
  screen.editValue(findPanel(screen, channel, name), name);
  screen.keypad.handleConfirm(typed, unit);
  // The request must be gone in every case, so the keypad also closes after a refused entry.
  expect([takeOutcome(), screen.keypad.state.request]).toEqual([result, undefined]);
});

// The reported pair need not be in the form that the app sends. Gear 1 with 7 is 0.07 KHz, shown
// as 70 Hz and sent as `[0,70]`. Gear 0 with 1000 is 1.00 KHz, sent as `[1,100]`. The frequency
// stays the same, only its notation changes. The last column is the band of the reported gear, not
// of the one sent.
test.each([
  [1, 7, '70 Hz', '[0,70]', '001~999 Hz'],
  [0, 1000, '1.00 KHz', '[1,100]', '1.00~9.99 KHz'],
  [1, 1000, '10.0 KHz', '[2,100]', '10.0~99.9 KHz'],
  [3, 200, '200 KHz', '[3,200]', '100~150 KHz'],
])('the keypad shows [%d, %d] as %s, and sends it unchanged as %s', (gear, value, shownValue, pair, band) => {
  const { screen, reportSample } = openGenerator(single);
  // The limits are changed in a copy, because the other tests share the sample.
  reportSample({ 4: gear, 5: value }, Object.assign([...samples.single.limits], { 1: 1, 3: 200 }));
  screen.editValue(findPanel(screen, 1, 'frequency'), 'frequency');
  const row = screen.keypad.state.request!;
  screen.keypad.handleConfirm(row.value!, row.unit);
  expect([`${row.value} ${row.unit}`, takeOutcome()]).toEqual([shownValue, `CH1-FREQ ${pair}`]);
  expect(screen.currentBandText(0)).toBe(band);
});

test('sends every STOP, and START unless the output is running, without waiting for reports between taps', () => {
  const { screen, reportSample } = openGenerator(dual);
  // Reports a power and a run state, then taps the buttons in the given order: `true` is START and
  // `false` is STOP. No report arrives between the taps.
  const tapButtons = (power: number, runState: number, ...starts: boolean[]) => {
    vi.advanceTimersByTime(10_000);
    reportSample({ 0: power, 1: runState });
    // The sample may say that the generator has missed the last tap.
    takeOutcome();
    // The outcome is taken after each tap, so a tap that sends nothing shows up as an empty entry.
    const tapAndTakeOutcome = (start: boolean) => {
      screen.setRunning(start);
      return takeOutcome();
    };
    return starts.map(tapAndTakeOutcome).join(', ');
  };
  const refusal = 'Cannot operate while powered off. Please turn on.';
  expect(tapButtons(1, 0, true, false, true)).toBe('ONOFF 1, ONOFF 0, ONOFF 1');
  // The first START sends nothing because the output is already running. After STOP, the screen
  // counts as stopped without waiting for a report, so the next START is sent.
  expect(tapButtons(1, 1, true, false, true)).toBe(', ONOFF 0, ONOFF 1');
  expect(tapButtons(0, 0, true, false)).toBe(`${refusal}, ${refusal}`);
  // The screen takes the power as on as soon as the command is sent. Otherwise the START right
  // after it would be refused.
  screen.toggleField('DEVICE', 'power');
  screen.setRunning(true);
  expect(takeOutcome()).toBe('DEVICE 1 ONOFF 1');
});

// Each wave is written as duty@phase, with a space between channels. In the dual generator, a
// disabled channel has duty 0, while an enabled one keeps its wave even with the power off. Only
// the independent phases of mode 1 come from the report, here 10 and 90; mode 3 puts channel 2 at
// 180. The single generator is flat unless it runs.
test.each([
  ['dual', { 0: 0, 1: 0, 3: 0 }, '80@0 0@0'],
  ['dual', { 3: 1, 17: 1 }, '80@10 50.6@90'],
  ['dual', { 3: 3, 17: 1 }, '80@0 50.6@180'],
  ['single', { 1: 0 }, '0@0'],
  ['single', { 1: 1 }, '25@0'],
] as const)('the waves of the %s generator with %j are %s', (kind, slots, waves) => {
  const { screen, reportSample } = openGenerator(kinds[kind]);
  reportSample(slots);
  // Joins the properties in the order in which `getWave` creates them, so duty has to come before
  // phase there.
  expect(screen.channels.map((_, n) => Object.values(screen.getWave(n)).join('@')).join(' ')).toBe(waves);
});

// Mode 2 is used because it shows the frequency and the dead time together.
test('shows the value of the slider in the box until 600 ms after its release, except for the dead time', () => {
  renderGenerator(dual, { 3: 2 });
  // The key press moves the slider by a step, and its release ends the slide, which sends the
  // value.
  const moveSlider = (id: string) =>
    [fireEvent.keyDown, fireEvent.keyUp].forEach(press =>
      press(page.getByTestId(`${id}-slider`), { key: 'ArrowRight' }),
    );
  const getBoxTextsAfter = (ms: number) => {
    act(() => void vi.advanceTimersByTime(ms));
    return ['CH1-FREQ', 'DEADTIME'].map(id => page.getByTestId(id).textContent).join(' ');
  };
  moveSlider('CH1-FREQ');
  moveSlider('DEADTIME');
  // After 400 ms, the frequency box still shows the slider's 23.6 and not the reported 20.0. The
  // dead time is back at 12 at once, although 13 was sent.
  expect([getBoxTextsAfter(400), takeOutcome()]).toEqual(['23.6KHz 12ns', 'CH1-FREQ [2,236] DEADTIME 13']);
  moveSlider('CH1-FREQ');
  // The second slide began 400 ms after the first. Its text lasts the full 600 ms, so a new slide
  // must cancel the timer of the previous one. Then the box returns to 20.0, as no report has
  // confirmed the new value.
  expect([getBoxTextsAfter(599), getBoxTextsAfter(1)]).toEqual(['23.6KHz 12ns', '20.0KHz 12ns']);
});

test('does not redraw waves and sliders if only the counters and the run time have changed', () => {
  const { getText } = renderGenerator(dual);
  // Clears the recorded calls first, so that only redraws caused by this report are counted.
  const countRedraws = (slots: Record<number, number>) => {
    const spies = [vi.mocked(WaveBar).mockClear(), vi.mocked(DragSlider).mockClear()];
    act(() => sendReport('pwm_return', Object.assign([...samples.dual.status], slots)));
    return spies.map(spy => spy.mock.calls.length);
  };
  // Slot 9 is the pulse count of channel 1, and slot 29 the run time in seconds: 7200 is shown as
  // 02:00.
  expect(countRedraws({ 9: 1234, 12: 331, 18: 99, 29: 7200 })).toEqual([0, 0]);
  expect(getText()).toMatch(/Pulse 1234.*02:00/);
  // Slot 6 belongs to channel 1 alone, so just one wave and one slider redraw. The empty list
  // shows that a slider moved by a report does not send its value back.
  expect([countRedraws({ 6: 500 }), takeBrokerCalls(mac)]).toEqual([[1, 1], []]);
});
