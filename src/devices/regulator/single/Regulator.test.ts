/*
 * Checks the behaviour of a `Regulator` screen through its edges: messages delivered by a mocked
 * broker and network on one side, and sent commands, toasts, opened routes and emitted events on
 * the other. `takeCommands()` returns what was sent since the last call, and
 * `discardBrokerCalls()` drops it, so each expectation covers just the steps before it. Timers and
 * promises are moved on by hand with `advanceTime` and `flushPromises`; without them a delayed
 * change or a back-end answer would not be visible yet.
 */
import { expect, test } from 'vitest';

import { addListener, emit } from '../../../shell/events';
import { openScreen, takeToast, discardBrokerCalls } from '../../../testing/mocks';
import {
  childDevice,
  commandText,
  mocks,
  enterValue,
  openPanel,
  mac,
  openSingle,
  programStatus,
  createDeviceReport,
  sendReport,
  takeCommands,
  setUpRegulatorTests,
  time,
} from '../../../testing/regulator';
import { advanceTime, flushPromises } from '../../../testing/time';
import { Regulator, type RegulatorParams } from './Regulator';

setUpRegulatorTests();

/**
 * Starts with the 0 that this query is published with, followed by its text; `find` and `findport`
 * are expected with 1.
 */
const countsQuery = (of = mac) => `0 {"method":"rAiTotal","param":[1],"MAC":"${of}","time":${time}}`;

// The columns are the address, the suffix its topics get, and the events expected at the end. A
// channel keeps its suffix everywhere but in the online topic.
test.each([
  [mac, '', ['refSheBeiFenLei', 'refDuoLuGaiLanParam']],
  [`${mac}_2`, '_2', ['refDuoLuGaiLanParam']],
])(
  '%s: queries the status when it opens, the counts when a screen above closes, and emits events when it closes',
  (macAddress, ch, events) => {
    const shebeiValue = { ...childDevice, macAddress };
    const screen = openScreen<Regulator, RegulatorParams>(Regulator, { shebeiValue, isDuoLu: ch !== '' });
    // Compared in order: all subscriptions first, then the queries whose answers they are to
    // catch.
    expect(takeCommands()).toEqual([
      '+returnisonline 0',
      ...['PROWT', 'returnport', 'ClientProducerToServer'].map(verb => `+${verb}${ch} 0`),
      `APPWT${ch} 1 {"method":"find","param":"","time":${time}}`,
      `findport${ch} 1 {method:"find",mac:"${macAddress}",commandContent:""}`,
      `APPWT${ch} ${countsQuery(macAddress)}`,
    ]);
    mocks.broker.deliver(`returnisonline${mac}`, '{"isOnLine":true,"version":"V1.3.3"}');
    // This message carries no version. The route opened below still gets V1.3.3, so the last known
    // version has to survive it.
    mocks.broker.deliver(`returnisonline${mac}`, '{"isOnLine":true}');
    screen.params.navigateCaoZuoPress!();
    expect(screen.navigation.openedRoutes).toMatchObject([
      [
        'SheBeiCaoZuoIndexWenDuZDLK8CaoZuoScreen',
        { macAddress, zaiXian: true, guJianVersion: 'V1.3.3', wenDuParam: [], chanPinXingHao: null, isDuoLu: !!ch },
      ],
    ]);
    // Covering alone must not send anything; the single query expected here belongs to the
    // uncovering.
    screen.navigation.setCovered(true);
    screen.navigation.setCovered(false);
    expect(takeCommands()).toEqual([`APPWT${ch} ${countsQuery(macAddress)}`]);
    const emittedEvents: string[] = [];
    // Added before the unmount, since that is when the events are emitted.
    const listeners = (['refSheBeiFenLei', 'refDuoLuGaiLanParam'] as const).map(name =>
      addListener(name, () => emittedEvents.push(name)),
    );
    screen.unmount();
    listeners.forEach(listener => listener.remove());
    expect(emittedEvents).toEqual(events);
  },
);

test('counts as offline after a second without power, and queries its status when it is back', async () => {
  const { screen } = openPanel.single();
  // Delivers an online message, lets the given time pass and returns what the screen then shows.
  const onlineAfter = async (isOnline: boolean, ms: number) => {
    mocks.broker.deliver(`returnisonline${mac}`, `{"isOnLine":${isOnline}}`);
    await advanceTime(ms);
    return screen.state.zaiXian;
  };
  // Being reported online for the first time sends no further query.
  expect([await onlineAfter(true, 2000), takeCommands()]).toEqual([true, []]);
  // After 900 ms the screen still counts as online, and the return cancels the pending change:
  // even 4 seconds later it is online. Only the last message, with 2 seconds of silence behind it,
  // turns it offline.
  expect([await onlineAfter(false, 900), await onlineAfter(true, 4000), await onlineAfter(false, 2000)]).toEqual([
    true,
    true,
    false,
  ]);
  discardBrokerCalls();
  // The way back has no delay: with 0 ms the screen is online, and `find` has been sent to catch
  // up on the status.
  expect([await onlineAfter(true, 0), takeCommands()]).toEqual([
    true,
    expect.arrayContaining([expect.stringContaining('"find"')]),
  ]);
});

test('before the first report, sends only values that the user has chosen', () => {
  const screen = openSingle();
  // Used twice, before and after the first report, so the two results differ only by what the
  // report made possible.
  const useAllControls = () => {
    for (const name of ['shutdown', 'lowOn', 'highOn'] as const) screen.toggleAlarmSwitch(name);
    screen.offset.confirm();
    screen.setPower(0);
    enterValue('low', '-2')(screen.panel);
    enterValue('high', '40.5')(screen.panel);
    return takeCommands();
  };
  // These three carry a value that the user has picked or typed, which needs no report.
  const userChoices = [commandText('e_stop', '0'), commandText('ltp', '-2'), commandText('otp', '40.5')];
  discardBrokerCalls();
  expect([useAllControls(), takeToast()]).toEqual([userChoices, 'Cannot be empty']);
  sendReport(createDeviceReport());
  // Sent only in the second round, because the new state of a switch is derived from the reported
  // one.
  const switches = [commandText('alaoff', '1'), commandText('sw_ltp', '1'), commandText('sw_otp', '0')];
  expect(useAllControls()).toEqual([...switches, commandText('fix', '-0.5'), ...userChoices]);
});

test('shows the typed offset instead of the reported one until the user confirms or discards it', () => {
  const { screen, report } = openPanel.single();
  const { offset } = screen;
  offset.open();
  // A minus alone can't be sent, so the dialog has to stay open.
  offset.changeOffset('-');
  offset.confirm();
  expect([takeCommands(), offset.state.isShowJiaoZheng]).toEqual([[], true]);
  // The size limit depends on the unit: 10.5 is refused here, and the same text is accepted once
  // the device reports Fahrenheit.
  offset.changeOffset('10.5');
  offset.confirm();
  expect([takeCommands(), offset.isTooLarge, offset.state.isShowJiaoZheng]).toEqual([[], true, true]);
  report({ unit: 'F' });
  expect(offset.isTooLarge).toBe(false);
  offset.changeOffset('-1.25');
  // Arrives while -1.25 is typed and must not overwrite it. What is sent is -1.2, because the
  // second decimal is cut off.
  report();
  offset.confirm();
  expect([takeCommands(), offset.state.isShowJiaoZheng]).toEqual([[commandText('fix', '-1.2')], false]);
  // Opening again gives up the typed text, so the reported -0.5 comes back.
  offset.open();
  expect(offset.form.values.jiaoZhengWenDu).toBe('-0.5');
});

test('shows the status from datagrams, but only a report from the broker hides the overlay and updates inching and offset', async () => {
  const screen = openSingle();
  const { panel, busy, offset } = screen;
  await flushPromises();
  const shownState = () => [
    panel.status.reading,
    panel.programTime.text,
    busy.state.kaiGuanZheZhao,
    panel.inching.form.values.baoChiShiJian,
  ];
  // Puts up the overlay, which the messages below must leave in place until a full report comes
  // from the broker.
  screen.setPower(1);
  // The only one of the four messages that counts as a status: it sets the reading to 5 and the
  // program time to 9 seconds. The others fail on a foreign MAC, a `param` that is no array, and a
  // missing `param`.
  mocks.network.deliver(JSON.stringify({ ...createDeviceReport({ reading: 5, ...programStatus(9) }), method: 'any' }));
  mocks.network.deliver(JSON.stringify({ ...createDeviceReport({ reading: 6 }), MAC: 'another' }));
  mocks.network.deliver(JSON.stringify({ MAC: mac, param: 'x' }));
  sendReport({ method: 'tm_return' });
  expect([...shownState(), offset.form.values.jiaoZhengWenDu]).toEqual(['5', '00:00:09', true, undefined, '']);
  sendReport(createDeviceReport());
  // Now the overlay is gone and the inching time is filled in. The program time is empty again, as
  // this report has no running program.
  expect(shownState()).toEqual(['21.25', undefined, false, '1.5']);
  screen.unmount();
  expect(mocks.network.sockets.size).toBe(0);
});

test('queries the inching settings when their dialog opens, and shows the result of an upgrade', () => {
  const screen = openSingle();
  discardBrokerCalls();
  screen.panel.inching.open();
  expect(takeCommands()).toEqual(['APPWT 1 {"method":"rself","param":"0"}']);
  screen.setPower(1);
  // The second number is in tenths, so 725 becomes 72.5. The answer hides the overlay that
  // `setPower` has put up.
  sendReport({ method: 'rself', param: [1, 725] });
  expect([screen.panel.inching.form.values.baoChiShiJian, screen.busy.state.kaiGuanZheZhao]).toEqual(['72.5', false]);
  sendReport({ method: 'upload', param: 7 });
  expect(takeToast()).toBe('upgrade fails, error code: 7');
});

test('keeps the default counts until all six are reported, and opens loops and intervals only after the loops are loaded', async () => {
  mocks.backEnd.answers['/api/device/getAllDingShi'] = () => undefined;
  const { screen, panel } = openPanel.single();
  // One pair short of six, so none of them may be taken over.
  sendReport({ method: 'rAiTotal', param: [1, 2, 3, 4, 5].map(n => [n, 20]) });
  await flushPromises();
  for (const list of ['loops', 'intervals', 'curves', 'timers'] as const) panel.openList(list);
  expect(takeToast()).toBe('Failed to get circular information ');
  // Two of the four lists have opened: curves with the 10 actions that programs share, and timers
  // with 0. Loops and intervals were held back by the toast.
  expect(screen.navigation.openedRoutes).toMatchObject(
    [10, 0].map(current => [expect.anything(), { count: { current } }]),
  );
  expect(mocks.backEnd.requests.map(({ text }) => text)).toEqual(['{userDeviceBusinessId:"b1",type:"3",fenLu:1}']);
  mocks.backEnd.answers['/api/device/getAllDingShi'] = { result: [] };
  // Makes the screen load the loops again, this time with an answer. After that the list opens as
  // the third route.
  emit('refSheBeiXunHuan');
  await flushPromises();
  panel.openList('loops');
  expect(screen.navigation.openedRoutes).toHaveLength(3);
});
