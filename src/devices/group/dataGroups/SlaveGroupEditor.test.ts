import { expect, test } from 'vitest';

import { brokerSteps, openScreen, toasted } from '../../../testing/desk';
import { big, desk, fahrenheit, master, pass, request, row, say, testMaster } from '../../../testing/master';
import { mac } from '../../../testing/supply';
import type { DataGroupForm } from '../../kit/dataGroups/DataGroupForm';
import { fieldText, fieldUnit } from '../../kit/dataGroups/groupRecord';
import { SlaveGroupEditor, type SlaveGroupParams } from './SlaveGroupEditor';

testMaster();

const group = [1200, 505, 1000, 3000, 1000, 5005, 10, 30, 2000, 100_000, 80, 1, 0];
const reply = (param = group) => JSON.stringify({ method: 'gp_return', param });
const find = (add: number, n = 0) => `APPWT 1 {"method":"gp_find","add":${add},"ground":${n},"MAC":"${mac}"}`;
const write = (add: number, n: number, param: number[]) =>
  `APPWT 1 {"method":"gp_write","ground":${n},"add":${add},"MAC":"${mac}","param":[${param.join(',')}]}`;

function editorAbove(screen: ReturnType<typeof master>) {
  screen.setActiveTab('dataGroups');
  return openScreen(SlaveGroupEditor, screen.place.opened[0]![1] as SlaveGroupParams);
}

/** The texts of one Submit, once the slave has told its group anew. */
async function submit(form: DataGroupForm) {
  brokerSteps(mac);
  form.xiuGaiShuJuZu();
  if (brokerSteps(mac).length) desk.broker.say(`PROWT${mac}`, reply(Object.values(form.state.values.told)));
  await pass(0);
  return brokerSteps(mac).filter(step => step.includes('ground'));
}

const held = (form: DataGroupForm) => Object.values(form.state.values.shown);

test('slaves of one kind: it reads the first and writes to all', async () => {
  const editor = editorAbove(master([1], row(4), row(5)));
  expect(brokerSteps(mac)).toEqual(['+PROWT 1', find(4)]);
  desk.broker.say(`PROWT${mac}`, reply());
  say(row(4), row(5));
  editor.form.select(2);
  expect(brokerSteps(mac)).toEqual([find(4, 2)]);
  expect([...(await submit(editor.form)), toasted()]).toEqual(['Operation failed']);
  desk.broker.say(`PROWT${mac}`, reply());
  editor.form.edit('V-SET');
  editor.form.keypad.handleConfirm('-1.5');
  expect(await submit(editor.form)).toEqual([write(255, 2, [-150, ...group.slice(1)]), find(4, 2)]);
  editor.end();
  expect(brokerSteps(mac).filter(step => step === request)).toHaveLength(1);
});

test('slaves that differ: each gets the group in its own units, with one read-back and one toast', async () => {
  const { form } = editorAbove(master(row(1), [2], row(3)));
  desk.broker.say(`PROWT${mac}`, reply());
  // One is back, and another counts otherwise now.
  say(row(1), row(2, big), row(3, fahrenheit));
  expect(await submit(form)).toEqual([
    write(1, 0, group),
    write(2, 0, [1200, 51, 1000, 3000, 100, 501, 10, 30, 200, 10_000, 80, 1, 0]),
    write(3, 0, [1200, 505, 1000, 3000, 1000, 5005, 10, 30, 2000, 100_000, 176, 1, 0]),
    find(1),
  ]);
  const toastsOfReplies = [1, 2].map(() => (desk.broker.say(`PROWT${mac}`, reply()), toasted()));
  expect(toastsOfReplies).toEqual(['Operation success', undefined]);
});

test("when the first drops out its group stays, and never gives way to another's by itself; a tap on all goes on with the next", async () => {
  const { form, choice } = editorAbove(master(row(1), row(2)));
  desk.broker.say(`PROWT${mac}`, reply());
  form.edit('I-SET');
  brokerSteps(mac);
  say([1], row(2));
  expect([held(form), form.keypad.state.row?.title, ...brokerSteps(mac)]).toEqual([group, 'I-SET']);
  // Another phone reads the second one's, again and again.
  for (const ms of [3000, 0]) {
    form.xiuGaiShuJuZu();
    for (const passes of [ms, 100]) {
      desk.broker.say(`PROWT${mac}`, reply(group.with(0, 4800)));
      await pass(passes);
    }
    expect([toasted(), brokerSteps(mac).filter(step => step.includes('gp_write'))]).toEqual(['Operation failed', []]);
  }
  choice.selectDev();
  expect([held(form), brokerSteps(mac).at(-1)]).toEqual([[], find(2)]);
});

test.each([
  ['all get it only once it was seen here', false],
  ['the one that is chosen gets it with the change', true],
])('another phone has given a slave another voltage: %s', async (_, isAlone) => {
  const { form, choice } = editorAbove(master(row(1), row(2)));
  const answer = (param: number[]) => desk.broker.say(`PROWT${mac}`, reply(param));
  answer(group);
  if (isAlone) {
    choice.selectDev(choice.state.devices[0]);
    answer(group);
  }
  form.edit('I-SET');
  form.keypad.handleConfirm('1.5');
  form.xiuGaiShuJuZu();
  brokerSteps(mac);
  answer(group.with(0, 4800));
  await pass(3000);
  answer(group.with(0, 4800));
  await pass(0);
  const seen = group.with(0, 4800).with(1, 1500);
  const written = brokerSteps(mac).filter(step => step.includes('gp_write'));
  expect([held(form), toasted()]).toEqual([seen, isAlone ? undefined : 'Operation failed']);
  const next = isAlone ? [] : await submit(form);
  expect([written, next]).toEqual(isAlone ? [[write(1, 0, seen)], []] : [[], [write(255, 0, seen), find(1)]]);
});

test('a slave that answers gets its group, though the list has it offline', async () => {
  const { form, choice } = editorAbove(master(row(1), row(2)));
  desk.broker.say(`PROWT${mac}`, reply());
  choice.selectDev(choice.state.devices[0]);
  desk.broker.say(`PROWT${mac}`, reply());
  say([1], row(2));
  expect(await submit(form)).toEqual([write(1, 0, group), find(1)]);
});

test("the other slaves' answers to a write never reach the form, also when the read-back is lost", async () => {
  const { form } = editorAbove(master(row(1), row(2, big)));
  const answer = (param: number[]) => desk.broker.say(`PROWT${mac}`, reply(param));
  const ofBig = [1200, 51, 1000, 3000, 100, 501, 10, 30, 200, 10_000, 80, 1, 0];
  const limited = group.with(0, 1100);
  answer(group);
  await submit(form);
  [limited, ofBig, limited].forEach(answer);
  await pass(1000);
  answer(limited);
  expect([toasted(), held(form)]).toEqual(['Operation failed', limited]);

  await submit(form);
  [limited, ofBig].forEach(answer);
  expect([toasted(), held(form)]).toEqual(['Operation success', limited]);
  await pass(6000);
  answer(limited);
  await pass(60_000);
  expect([held(form), ...brokerSteps(mac)]).toEqual([limited]);
});

test('an answer that may be that of the slave chosen before is left out, and asked for again if no other comes', async () => {
  const { form, choice } = editorAbove(master(row(1), row(2, big)));
  choice.selectDev(choice.state.devices[1]);
  await pass(500);
  brokerSteps(mac);
  desk.broker.say(`PROWT${mac}`, reply());
  await pass(6000);
  expect([held(form), ...brokerSteps(mac)]).toEqual([[], find(2)]);
  desk.broker.say(`PROWT${mac}`, reply());
  expect(held(form)).toEqual(group);
});

test("another choice empties the form, so one slave's group never goes to another; it is read in its own units", async () => {
  const { form, choice } = editorAbove(master(row(1), row(2, { ...big, ...fahrenheit })));
  desk.broker.say(`PROWT${mac}`, reply());
  brokerSteps(mac);
  choice.selectDev(choice.state.devices[1]);
  form.edit('I-SET');
  form.xiuGaiShuJuZu();
  expect([form.keypad.state.row, toasted(), ...brokerSteps(mac)]).toEqual([undefined, 'Operation failed', find(2)]);
  desk.broker.say(`PROWT${mac}`, reply());
  expect([fieldText(form.group, 'I-SET'), fieldUnit(form.group, 'S-OTP')]).toEqual(['05.05', 'ºF']);
  expect(await submit(form)).toEqual([write(2, 0, group), find(2)]);
});

test('opened on Bluetooth it hears there too, and still sends over the broker', async () => {
  const screen = master(row(1));
  await pass(500);
  desk.radio.see('near', 'velmorax-7b');
  await pass(600);
  desk.radio.say('near', reply());
  brokerSteps(mac);
  const { form } = editorAbove(screen);
  await pass(0);
  desk.radio.say('near', reply());
  expect([held(form), ...brokerSteps(mac)]).toEqual([group, find(1), '+PROWT 1', find(1)]);
});
