import { expect, test } from 'vitest';

import { takeBrokerCalls, openScreen, takeToast } from '../../../testing/mocks';
import {
  big,
  mocks,
  fahrenheit,
  openMaster,
  advanceTime,
  request,
  row,
  sendSlaves,
  setUpMasterTests,
} from '../../../testing/master';
import { mac } from '../../../testing/supply';
import type { DataGroupForm } from '../../kit/dataGroups/DataGroupForm';
import { fieldText, fieldUnit } from '../../kit/dataGroups/groupRecord';
import { SlaveGroupEditor, type SlaveGroupParams } from './SlaveGroupEditor';

setUpMasterTests();

const group = [1200, 505, 1000, 3000, 1000, 5005, 10, 30, 2000, 100_000, 80, 1, 0];
const reply = (param = group) => JSON.stringify({ method: 'gp_return', param });
const find = (add: number, n = 0) => `APPWT 1 {"method":"gp_find","add":${add},"ground":${n},"MAC":"${mac}"}`;
const write = (add: number, n: number, param: number[]) =>
  `APPWT 1 {"method":"gp_write","ground":${n},"add":${add},"MAC":"${mac}","param":[${param.join(',')}]}`;

function openEditor(screen: ReturnType<typeof openMaster>) {
  screen.setActiveTab('dataGroups');
  return openScreen(SlaveGroupEditor, screen.navigation.openedRoutes[0]![1] as SlaveGroupParams);
}

/** The texts of one Submit, once the slave has told its group anew. */
async function submit(form: DataGroupForm) {
  takeBrokerCalls(mac);
  form.xiuGaiShuJuZu();
  if (takeBrokerCalls(mac).length) mocks.broker.deliver(`PROWT${mac}`, reply(Object.values(form.state.draft.reported)));
  await advanceTime(0);
  return takeBrokerCalls(mac).filter(step => step.includes('ground'));
}

const formValues = (form: DataGroupForm) => Object.values(form.state.draft.values);

test('slaves of one kind: it reads the first and writes to all', async () => {
  const editor = openEditor(openMaster([1], row(4), row(5)));
  expect(takeBrokerCalls(mac)).toEqual(['+PROWT 1', find(4)]);
  mocks.broker.deliver(`PROWT${mac}`, reply());
  sendSlaves(row(4), row(5));
  editor.form.selectGroup(2);
  expect(takeBrokerCalls(mac)).toEqual([find(4, 2)]);
  expect([...(await submit(editor.form)), takeToast()]).toEqual(['Operation failed']);
  mocks.broker.deliver(`PROWT${mac}`, reply());
  editor.form.openKeypad('V-SET');
  editor.form.keypad.handleConfirm('-1.5');
  expect(await submit(editor.form)).toEqual([write(255, 2, [-150, ...group.slice(1)]), find(4, 2)]);
  editor.unmount();
  expect(takeBrokerCalls(mac).filter(step => step === request)).toHaveLength(1);
});

test('slaves that differ: each gets the group in its own units, with one read-back and one toast', async () => {
  const { form } = openEditor(openMaster(row(1), [2], row(3)));
  mocks.broker.deliver(`PROWT${mac}`, reply());
  // One is back, and another counts otherwise now.
  sendSlaves(row(1), row(2, big), row(3, fahrenheit));
  expect(await submit(form)).toEqual([
    write(1, 0, group),
    write(2, 0, [1200, 51, 1000, 3000, 100, 501, 10, 30, 200, 10_000, 80, 1, 0]),
    write(3, 0, [1200, 505, 1000, 3000, 1000, 5005, 10, 30, 2000, 100_000, 176, 1, 0]),
    find(1),
  ]);
  const toastsOfReplies = [1, 2].map(() => (mocks.broker.deliver(`PROWT${mac}`, reply()), takeToast()));
  expect(toastsOfReplies).toEqual(['Operation success', undefined]);
});

test("when the first drops out its group stays, and never gives way to another's by itself; a tap on all goes on with the next", async () => {
  const { form, choice } = openEditor(openMaster(row(1), row(2)));
  mocks.broker.deliver(`PROWT${mac}`, reply());
  form.openKeypad('I-SET');
  takeBrokerCalls(mac);
  sendSlaves([1], row(2));
  expect([formValues(form), form.keypad.state.request?.title, ...takeBrokerCalls(mac)]).toEqual([group, 'I-SET']);
  // Another phone reads the second one's, again and again.
  for (const ms of [3000, 0]) {
    form.xiuGaiShuJuZu();
    for (const passes of [ms, 100]) {
      mocks.broker.deliver(`PROWT${mac}`, reply(group.with(0, 4800)));
      await advanceTime(passes);
    }
    expect([takeToast(), takeBrokerCalls(mac).filter(step => step.includes('gp_write'))]).toEqual([
      'Operation failed',
      [],
    ]);
  }
  choice.selectDev();
  expect([formValues(form), takeBrokerCalls(mac).at(-1)]).toEqual([[], find(2)]);
});

test.each([
  ['all get it only once it was seen here', false],
  ['the one that is chosen gets it with the change', true],
])('another phone has given a slave another voltage: %s', async (_, isAlone) => {
  const { form, choice } = openEditor(openMaster(row(1), row(2)));
  const answer = (param: number[]) => mocks.broker.deliver(`PROWT${mac}`, reply(param));
  answer(group);
  if (isAlone) {
    choice.selectDev(choice.state.devices[0]);
    answer(group);
  }
  form.openKeypad('I-SET');
  form.keypad.handleConfirm('1.5');
  form.xiuGaiShuJuZu();
  takeBrokerCalls(mac);
  answer(group.with(0, 4800));
  await advanceTime(3000);
  answer(group.with(0, 4800));
  await advanceTime(0);
  const expectedGroup = group.with(0, 4800).with(1, 1500);
  const written = takeBrokerCalls(mac).filter(step => step.includes('gp_write'));
  expect([formValues(form), takeToast()]).toEqual([expectedGroup, isAlone ? undefined : 'Operation failed']);
  const next = isAlone ? [] : await submit(form);
  expect([written, next]).toEqual(
    isAlone ? [[write(1, 0, expectedGroup)], []] : [[], [write(255, 0, expectedGroup), find(1)]],
  );
});

test('a slave that answers gets its group, though the list has it offline', async () => {
  const { form, choice } = openEditor(openMaster(row(1), row(2)));
  mocks.broker.deliver(`PROWT${mac}`, reply());
  choice.selectDev(choice.state.devices[0]);
  mocks.broker.deliver(`PROWT${mac}`, reply());
  sendSlaves([1], row(2));
  expect(await submit(form)).toEqual([write(1, 0, group), find(1)]);
});

test("the other slaves' answers to a write never reach the form, also when the read-back is lost", async () => {
  const { form } = openEditor(openMaster(row(1), row(2, big)));
  const answer = (param: number[]) => mocks.broker.deliver(`PROWT${mac}`, reply(param));
  const bigModelGroup = [1200, 51, 1000, 3000, 100, 501, 10, 30, 200, 10_000, 80, 1, 0];
  const limitedGroup = group.with(0, 1100);
  answer(group);
  await submit(form);
  [limitedGroup, bigModelGroup, limitedGroup].forEach(answer);
  await advanceTime(1000);
  answer(limitedGroup);
  expect([takeToast(), formValues(form)]).toEqual(['Operation failed', limitedGroup]);

  await submit(form);
  [limitedGroup, bigModelGroup].forEach(answer);
  expect([takeToast(), formValues(form)]).toEqual(['Operation success', limitedGroup]);
  await advanceTime(6000);
  answer(limitedGroup);
  await advanceTime(60_000);
  expect([formValues(form), ...takeBrokerCalls(mac)]).toEqual([limitedGroup]);
});

test('an answer that may be that of the slave chosen before is left out, and asked for again if no other comes', async () => {
  const { form, choice } = openEditor(openMaster(row(1), row(2, big)));
  choice.selectDev(choice.state.devices[1]);
  await advanceTime(500);
  takeBrokerCalls(mac);
  mocks.broker.deliver(`PROWT${mac}`, reply());
  await advanceTime(6000);
  expect([formValues(form), ...takeBrokerCalls(mac)]).toEqual([[], find(2)]);
  mocks.broker.deliver(`PROWT${mac}`, reply());
  expect(formValues(form)).toEqual(group);
});

test("another choice empties the form, so one slave's group never goes to another; it is read in its own units", async () => {
  const { form, choice } = openEditor(openMaster(row(1), row(2, { ...big, ...fahrenheit })));
  mocks.broker.deliver(`PROWT${mac}`, reply());
  takeBrokerCalls(mac);
  choice.selectDev(choice.state.devices[1]);
  form.openKeypad('I-SET');
  form.xiuGaiShuJuZu();
  expect([form.keypad.state.request, takeToast(), ...takeBrokerCalls(mac)]).toEqual([
    undefined,
    'Operation failed',
    find(2),
  ]);
  mocks.broker.deliver(`PROWT${mac}`, reply());
  expect([fieldText(form.group, 'I-SET'), fieldUnit(form.group, 'S-OTP')]).toEqual(['05.05', 'ºF']);
  expect(await submit(form)).toEqual([write(2, 0, group), find(2)]);
});

test('opened on Bluetooth it hears there too, and still sends over the broker', async () => {
  const screen = openMaster(row(1));
  await advanceTime(500);
  mocks.radio.advertise('near', 'velmorax-7b');
  await advanceTime(600);
  mocks.radio.sendNotification('near', reply());
  takeBrokerCalls(mac);
  const { form } = openEditor(screen);
  await advanceTime(0);
  mocks.radio.sendNotification('near', reply());
  expect([formValues(form), ...takeBrokerCalls(mac)]).toEqual([group, find(1), '+PROWT 1', find(1)]);
});
