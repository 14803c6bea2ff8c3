/*
 * Drives the page object of a regulator without rendering it. The tests feed it broker messages
 * and datagrams from the desk, call the methods that the view would call, and compare the
 * commands, toasts and opened pages that follow. `sent()` hands out what has gone out since its
 * last call, so a bare `sent()` throws away the opening traffic before the part that matters.
 * Order counts in these lists, because they are compared as whole arrays.
 */
import { expect, test } from 'vitest';

import { addListener, emit } from '../../../shell/events';
import { openScreen, toasted } from '../../../testing/desk';
import {
  child,
  command,
  desk,
  enter,
  hosts,
  mac,
  openSingle,
  pass,
  program,
  pushOf,
  say,
  sent,
  testRegulator,
  time,
} from '../../../testing/regulator';
import { IndexWenDuZDLK8, type RegulatorParams } from './IndexWenDuZDLK8';

testRegulator();

/**
 * The leading 0 is the third argument that the page gives to `publish` for this query; `find` goes
 * out with 1.
 */
const askCounts = (of = mac) => `0 {"method":"rAiTotal","param":[1],"MAC":"${of}","time":${time}}`;

// The second row is a channel: its address ends in `_2`, and so do its topics, except the online
// topic. As `isDuoLu` is set for it, closing emits one event instead of two.
test.each([
  [mac, '', ['refSheBeiFenLei', 'refDuoLuGaiLanParam']],
  [`${mac}_2`, '_2', ['refDuoLuGaiLanParam']],
])('opens, asks for the counts when it is in front again, and closes as %s', (macAddress, ch, events) => {
  const shebeiValue = { ...child, macAddress };
  const screen = openScreen<IndexWenDuZDLK8, RegulatorParams>(IndexWenDuZDLK8, { shebeiValue, isDuoLu: ch !== '' });
  // The subscriptions must come before the queries, or an answer could arrive with nobody
  // listening.
  expect(sent()).toEqual([
    '+returnisonline 0',
    ...['PROWT', 'returnport', 'ClientProducerToServer'].map(verb => `+${verb}${ch} 0`),
    `APPWT${ch} 1 {"method":"find","param":"","time":${time}}`,
    `findport${ch} 1 {method:"find",mac:"${macAddress}",commandContent:""}`,
    `APPWT${ch} ${askCounts(macAddress)}`,
  ]);
  // Said under the address without the suffix, which a channel has to hear as well.
  desk.broker.say(`returnisonline${mac}`, '{"isOnLine":true,"version":"V1.3.3"}');
  screen.params.navigateCaoZuoPress!();
  expect(screen.place.opened).toMatchObject([
    [
      'SheBeiCaoZuoIndexWenDuZDLK8CaoZuoScreen',
      { macAddress, zaiXian: true, guJianVersion: 'V1.3.3', wenDuParam: [], chanPinXingHao: null, isDuoLu: !!ch },
    ],
  ]);
  // Stands for a list that was opened above the page and left again; only the counts are asked
  // anew, not the status.
  screen.place.cover(true);
  screen.place.cover(false);
  expect(sent()).toEqual([`APPWT${ch} ${askCounts(macAddress)}`]);
  const heard: string[] = [];
  const listeners = (['refSheBeiFenLei', 'refDuoLuGaiLanParam'] as const).map(name =>
    addListener(name, () => heard.push(name)),
  );
  screen.end();
  listeners.forEach(listener => listener.remove());
  expect(heard).toEqual(events);
});

test('sends only what is the user’s own choice until the device has reported', () => {
  const screen = openSingle();
  // Power and the two limits carry a value of the user's own. The three switches and the offset
  // build on what the device reported, so the first round sends nothing for them.
  const useAll = () => {
    for (const name of ['shutdown', 'lowOn', 'highOn'] as const) screen.flip(name);
    screen.offset.confirm();
    screen.setPower(0);
    enter('low', '-2')(screen.panel);
    enter('high', '40.5')(screen.panel);
    return sent();
  };
  const own = [command('e_stop', '0'), command('ltp', '-2'), command('otp', '40.5')];
  sent();
  expect([useAll(), toasted()]).toEqual([own, 'Cannot be empty']);
  say(pushOf());
  const switches = [command('alaoff', '1'), command('sw_ltp', '1'), command('sw_otp', '0')];
  // The report has filled the offset with -0.5, so confirming now sends it where it was refused
  // before.
  expect(useAll()).toEqual([...switches, command('fix', '-0.5'), ...own]);
});

test('a typed offset hides the device’s own until it is confirmed or given up', () => {
  const { screen, report } = hosts.single();
  const { offset } = screen;
  offset.open();
  // A lone minus is no number: nothing is sent and the dialog stays open.
  offset.type('-');
  offset.confirm();
  expect([sent(), offset.state.isShowJiaoZheng]).toEqual([[], true]);
  offset.type('-1.25');
  // This report arrives between typing and confirming and must not replace the typed text. The
  // second decimal of -1.25 is cut off, not rounded, which gives -1.2.
  report();
  offset.confirm();
  expect([sent(), offset.state.isShowJiaoZheng]).toEqual([[command('fix', '-1.2')], false]);
  offset.open();
  expect(offset.form.shown.jiaoZhengWenDu).toBe('-0.5');
});

test('a datagram is a status, but leaves cover, inching and offset to the broker', async () => {
  const screen = openSingle();
  const { panel, busy, offset } = screen;
  await pass();
  const seen = () => [
    panel.status.reading,
    panel.programTime.text,
    busy.state.kaiGuanZheZhao,
    panel.inching.form.shown.baoChiShiJian,
  ];
  screen.setPower(1);
  // Only the first of these four messages gets through as a status. The next has another MAC, the
  // third has a `param` that is no array, and the last has none, so the reading stays 5 and the
  // cover stays up.
  desk.network.say(JSON.stringify({ ...pushOf({ reading: 5, ...program(9) }), method: 'any' }));
  desk.network.say(JSON.stringify({ ...pushOf({ reading: 6 }), MAC: 'another' }));
  desk.network.say(JSON.stringify({ MAC: mac, param: 'x' }));
  say({ method: 'tm_return' });
  expect([...seen(), offset.form.shown.jiaoZhengWenDu]).toEqual(['5', '00:00:09', true, undefined, '']);
  say(pushOf());
  expect(seen()).toEqual(['21.25', undefined, false, '1.5']);
  screen.end();
  expect(desk.network.sockets.size).toBe(0);
});

test('the inching dialog asks the device, and an upgrade’s result is shown', () => {
  const screen = openSingle();
  sent();
  screen.panel.inching.open();
  expect(sent()).toEqual(['APPWT 1 {"method":"rself","param":"0"}']);
  screen.setPower(1);
  // The hold time comes in tenths: 725 is shown as 72.5. This answer lifts the cover too.
  say({ method: 'rself', param: [1, 725] });
  expect([screen.panel.inching.form.shown.baoChiShiJian, screen.busy.state.kaiGuanZheZhao]).toEqual(['72.5', false]);
  say({ method: 'upload', param: 7 });
  expect(toasted()).toBe('upgrade fails, error code: 7');
});

test('keeps its first counts until six have come, and two tiles wait for the loop query', async () => {
  desk.backEnd.answers['/api/device/getAllDingShi'] = () => undefined;
  const { screen, panel } = hosts.single();
  // Five pairs are one short of the six lists, so the whole answer is dropped.
  say({ method: 'rAiTotal', param: [1, 2, 3, 4, 5].map(n => [n, 20]) });
  await pass();
  for (const list of ['loops', 'intervals', 'curves', 'timers'] as const) panel.openList(list);
  expect(toasted()).toBe('Failed to get circular information ');
  // Only curves and timers have opened. Curves show the shared count of actions, 10 at first, and
  // timers their own 0; the five pairs would have given other numbers.
  expect(screen.place.opened).toMatchObject([10, 0].map(current => [expect.anything(), { count: { current } }]));
  expect(desk.backEnd.asked.map(({ text }) => text)).toEqual(['{userDeviceBusinessId:"b1",type:"3",fenLu:1}']);
  // Once the loop query succeeds, which the event starts again, the loops open as the third page.
  desk.backEnd.answers['/api/device/getAllDingShi'] = { result: [] };
  emit('refSheBeiXunHuan');
  await pass();
  panel.openList('loops');
  expect(screen.place.opened).toHaveLength(3);
});
