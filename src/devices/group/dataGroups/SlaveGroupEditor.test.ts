/*
 * Checks which messages the editor of slave data groups sends and what its form then shows, with a
 * simulated master behind mocked links. A test opens the slave list with some rows, opens the
 * editor from the route that the list adds, and then plays the part of the slaves by delivering
 * `gp_return` replies. These replies carry no address, so several tests turn on their order and
 * timing. `takeBrokerCalls` hands out the messages since the last look, so earlier ones must be
 * taken or discarded before an exact list is compared.
 */
import { expect, test } from 'vitest';

import { alerts, answerAlert } from '../../../shell/alerts';
import { takeBrokerCalls, openScreen, takeToast, discardBrokerCalls } from '../../../testing/mocks';
import {
  bigModel,
  mocks,
  inFahrenheit,
  openMaster,
  listQuery,
  slaveRow,
  sendSlaves,
  setUpMasterTests,
} from '../../../testing/master';
import { mac } from '../../../testing/supply';
import { advanceTime, flushPromises } from '../../../testing/time';
import type { DataGroupForm } from '../../kit/dataGroups/DataGroupForm';
import { formatGroupField, groupFieldUnit } from '../../kit/dataGroups/groupRecord';
import { SlaveGroupEditor, type SlaveGroupParams } from './SlaveGroupEditor';

setUpMasterTests();

/**
 * Raw values in the order of `groupFields`, in the units of a small model with °C. The first is
 * V-SET in hundredths (-1.5 gives -150), the second I-SET in thousandths (1.5 gives 1500), the
 * eleventh S-OTP in degrees. Tests derive variants with `with`, which copies, so this array keeps
 * its values.
 */
const group = [1200, 505, 1000, 3000, 1000, 5005, 10, 30, 2000, 100_000, 80, 1, 0];
const formatReply = (param = group) => JSON.stringify({ method: 'gp_return', param });
const formatFindQuery = (add: number, n = 0) =>
  `APPWT 1 {"method":"gp_find","add":${add},"ground":${n},"MAC":"${mac}"}`;
const formatWriteCommand = (add: number, n: number, param: number[]) =>
  `APPWT 1 {"method":"gp_write","ground":${n},"add":${add},"MAC":"${mac}","param":[${param.join(',')}]}`;

function openEditor(screen: ReturnType<typeof openMaster>) {
  screen.setActiveTab('dataGroups');
  return openScreen(SlaveGroupEditor, screen.navigation.openedRoutes[0]![1] as SlaveGroupParams);
}

/**
 * Taps Submit and lets the slave reply when the form reads the group again. Returns the messages that the form sends
 * after that.
 */
async function submit(form: DataGroupForm) {
  discardBrokerCalls();
  form.xiuGaiShuJuZu();
  // The form first queries the group again. This look takes that query, so it isn't in the result,
  // and also decides whether to reply: if the form refused to submit, nothing was sent. The reply
  // repeats `draft.reported`, so that the form finds nothing changed by somebody else and goes on
  // to write.
  if (takeBrokerCalls(mac).length)
    mocks.broker.deliver(`PROWT${mac}`, formatReply(Object.values(form.state.draft.reported)));
  await flushPromises();
  return takeBrokerCalls(mac).filter(step => step.includes('ground'));
}

const getFormValues = (form: DataGroupForm) => Object.values(form.state.draft.values);

test('reads the group of the first online slave, and writes it to all slaves with one command', async () => {
  const editor = openEditor(openMaster([1], slaveRow(4), slaveRow(5)));
  expect(takeBrokerCalls(mac)).toEqual(['+PROWT 1', formatFindQuery(4)]);
  mocks.broker.deliver(`PROWT${mac}`, formatReply());
  sendSlaves(slaveRow(4), slaveRow(5));
  editor.form.selectGroup(2);
  expect(takeBrokerCalls(mac)).toEqual([formatFindQuery(4, 2)]);
  // Group 2 has been queried but not answered yet, so Submit sends nothing and the toast is alone
  // in the list.
  expect([...(await submit(editor.form)), takeToast()]).toEqual(['Operation failed']);
  mocks.broker.deliver(`PROWT${mac}`, formatReply());
  editor.form.openKeypad('V-SET');
  editor.form.keypad.handleConfirm('-1.5');
  // Slaves 4 and 5 have the same units, so one command to 255 is enough. The read-back goes to
  // slave 4, the first one online.
  expect(await submit(editor.form)).toEqual([
    formatWriteCommand(255, 2, [-150, ...group.slice(1)]),
    formatFindQuery(4, 2),
  ]);
  editor.unmount();
  expect(takeBrokerCalls(mac).filter(step => step === listQuery)).toHaveLength(1);
});

test('writes the group to each slave in its own units if the units differ, then reads it back once and shows one toast', async () => {
  const { form } = openEditor(openMaster(slaveRow(1), [2], slaveRow(3)));
  mocks.broker.deliver(`PROWT${mac}`, formatReply());
  // Slave 2 has come online, and slave 3 now uses °F. The user can't choose slave 12, but it is on the bus.
  sendSlaves(slaveRow(1), slaveRow(2, bigModel), slaveRow(3, inFahrenheit), slaveRow(12, { onlineState: 2 }));
  // Slave 2 has steps ten times as large for several fields, so 505 becomes 50.5 and is rounded to
  // 51, and 5005 becomes 501. For slave 3 only the temperature changes: 80 × 1.8 + 32 = 176. Slave
  // 12 comes last because `getRecipients` puts unselectable slaves behind `devices`.
  expect(await submit(form)).toEqual([
    formatWriteCommand(1, 0, group),
    formatWriteCommand(2, 0, [1200, 51, 1000, 3000, 100, 501, 10, 30, 200, 10_000, 80, 1, 0]),
    formatWriteCommand(3, 0, [1200, 505, 1000, 3000, 1000, 5005, 10, 30, 2000, 100_000, 176, 1, 0]),
    formatWriteCommand(12, 0, group),
    formatFindQuery(1),
  ]);
  const deliverReplyAndTakeToast = () => {
    mocks.broker.deliver(`PROWT${mac}`, formatReply());
    return takeToast();
  };
  expect([deliverReplyAndTakeToast(), deliverReplyAndTakeToast()]).toEqual(['Operation success', undefined]);
});

test('keeps the group of a slave that goes offline, and reads the next slave only when the user chooses all slaves again', async () => {
  const { form, choice } = openEditor(openMaster(slaveRow(1), slaveRow(2)));
  mocks.broker.deliver(`PROWT${mac}`, formatReply());
  form.openKeypad('I-SET');
  discardBrokerCalls();
  sendSlaves([1], slaveRow(2));
  expect([getFormValues(form), form.keypad.state.request?.title, ...takeBrokerCalls(mac)]).toEqual([group, 'I-SET']);
  // Another phone queries the group of slave 2 again and again.
  for (const ms of [3000, 0]) {
    // Slave 1 stays the representative after it has gone offline. `recipients` is then empty, so
    // these replies, which belong to slave 2, lead to no `gp_write`. The two rounds differ in the
    // gap between the replies: 3 seconds, then none.
    form.xiuGaiShuJuZu();
    for (const passes of [ms, 100]) {
      mocks.broker.deliver(`PROWT${mac}`, formatReply(group.with(0, 4800)));
      await advanceTime(passes);
    }
    expect([takeToast(), takeBrokerCalls(mac).filter(step => step.includes('gp_write'))]).toEqual([
      'Operation failed',
      [],
    ]);
  }
  // All slaves were chosen already, but `selectDev` still takes the first of `devices` as the new
  // representative, now slave 2, and its callback resets the form.
  choice.selectDev();
  expect([getFormValues(form), takeBrokerCalls(mac).at(-1)]).toEqual([[], formatFindQuery(2)]);
});

test.each([
  ['writes the group to all slaves only after the user has seen the new voltage', false],
  ['writes the new voltage and the change to the chosen slave', true],
])('when another phone has changed the voltage: %s', async (_, isAlone) => {
  const { form, choice } = openEditor(openMaster(slaveRow(1), slaveRow(2)));
  const deliverReply = (param: number[]) => mocks.broker.deliver(`PROWT${mac}`, formatReply(param));
  deliverReply(group);
  if (isAlone) {
    choice.selectDev(choice.state.devices[0]);
    deliverReply(group);
  }
  form.openKeypad('I-SET');
  form.keypad.handleConfirm('1.5');
  form.xiuGaiShuJuZu();
  discardBrokerCalls();
  // The voltage is now 48.00 V instead of 12.00 V. With all slaves chosen, `mustReviewChanges` is
  // true, so the form merges 4800 with the typed 1500 but holds the write back until the next
  // Submit. With slave 1 chosen and online it is false, and the merged group goes out without a
  // second Submit.
  deliverReply(group.with(0, 4800));
  await advanceTime(3000);
  deliverReply(group.with(0, 4800));
  await flushPromises();
  const expectedGroup = group.with(0, 4800).with(1, 1500);
  const written = takeBrokerCalls(mac).filter(step => step.includes('gp_write'));
  expect([getFormValues(form), takeToast()]).toEqual([expectedGroup, isAlone ? undefined : 'Operation failed']);
  const writtenNext = isAlone ? [] : await submit(form);
  expect([written, writtenNext]).toEqual(
    isAlone
      ? [[formatWriteCommand(1, 0, expectedGroup)], []]
      : [[], [formatWriteCommand(255, 0, expectedGroup), formatFindQuery(1)]],
  );
});

test('writes the group to a chosen slave that replies, even if the list shows it as offline', async () => {
  const { form, choice } = openEditor(openMaster(slaveRow(1), slaveRow(2)));
  mocks.broker.deliver(`PROWT${mac}`, formatReply());
  choice.selectDev(choice.state.devices[0]);
  mocks.broker.deliver(`PROWT${mac}`, formatReply());
  sendSlaves([1], slaveRow(2));
  // `recipients` demands an online slave only while all slaves are chosen. Slave 1 was chosen
  // explicitly, so it still gets the command under its own address.
  expect(await submit(form)).toEqual([formatWriteCommand(1, 0, group), formatFindQuery(1)]);
});

test("ignores the other slaves' replies to a write, even if the reply to the read-back is lost", async () => {
  const { form } = openEditor(openMaster(slaveRow(1), slaveRow(2, bigModel)));
  const deliverReply = (param: number[]) => mocks.broker.deliver(`PROWT${mac}`, formatReply(param));
  const bigModelGroup = [1200, 51, 1000, 3000, 100, 501, 10, 30, 200, 10_000, 80, 1, 0];
  const limitedGroup = group.with(0, 1100);
  deliverReply(group);
  await submit(form);
  // These stand for slave 1's reply to its write, slave 2's reply in its own units, and the
  // read-back. Slave 1 holds 1100 where 1200 was written, hence the failure toast.
  [limitedGroup, bigModelGroup, limitedGroup].forEach(deliverReply);
  await advanceTime(1000);
  deliverReply(limitedGroup);
  expect([takeToast(), getFormValues(form)]).toEqual(['Operation failed', limitedGroup]);

  await submit(form);
  // Now the read-back is missing. Slave 2's 51 must still stay out of the form, since in slave 1's
  // units it would be about a tenth of the current.
  [limitedGroup, bigModelGroup].forEach(deliverReply);
  expect([takeToast(), getFormValues(form)]).toEqual(['Operation success', limitedGroup]);
  await advanceTime(6000);
  deliverReply(limitedGroup);
  await advanceTime(60_000);
  expect([getFormValues(form), ...takeBrokerCalls(mac)]).toEqual([limitedGroup]);
});

test('ignores a reply that may come from the previously chosen slave, and queries again if there is no other reply', async () => {
  const { form, choice } = openEditor(openMaster(slaveRow(1), slaveRow(2, bigModel)));
  choice.selectDev(choice.state.devices[1]);
  await advanceTime(500);
  discardBrokerCalls();
  // Both slaves have been queried and the reply names neither. In slave 2's units, slave 1's 505
  // would mean 5.05 A instead of 0.505 A, so the form stays empty until a new query to slave 2 is
  // answered.
  mocks.broker.deliver(`PROWT${mac}`, formatReply());
  await advanceTime(6000);
  expect([getFormValues(form), ...takeBrokerCalls(mac)]).toEqual([[], formatFindQuery(2)]);
  mocks.broker.deliver(`PROWT${mac}`, formatReply());
  expect(getFormValues(form)).toEqual(group);
});

test("clears the form when the user chooses another slave, and shows that slave's group in its own units", async () => {
  const { form, choice } = openEditor(openMaster(slaveRow(1), slaveRow(2, { ...bigModel, ...inFahrenheit })));
  mocks.broker.deliver(`PROWT${mac}`, formatReply());
  discardBrokerCalls();
  choice.selectDev(choice.state.devices[1]);
  form.openKeypad('I-SET');
  form.xiuGaiShuJuZu();
  expect([form.keypad.state.request, takeToast(), ...takeBrokerCalls(mac)]).toEqual([
    undefined,
    'Operation failed',
    formatFindQuery(2),
  ]);
  mocks.broker.deliver(`PROWT${mac}`, formatReply());
  expect([formatGroupField(form.group, 'I-SET'), groupFieldUnit(form.group, 'S-OTP')]).toEqual(['05.05', 'ºF']);
  expect(await submit(form)).toEqual([formatWriteCommand(2, 0, group), formatFindQuery(2)]);
});

test('asks before the choice of another slave discards a change, and then uses what this slave has reported meanwhile', () => {
  const { form, choice } = openEditor(openMaster(slaveRow(1), slaveRow(2)));
  mocks.broker.deliver(`PROWT${mac}`, formatReply());
  form.togglePowerOnState();
  discardBrokerCalls();
  choice.state.devPickerOpen = true;
  choice.selectDev(choice.state.devices[1]);
  expect([alerts.length, choice.state.devPickerOpen, choice.state.chosen, getFormValues(form)]).toEqual([
    1,
    false,
    undefined,
    group.with(11, 0),
  ]);
  // `choose` is still waiting behind the alert, with the record from before this list. It looks
  // the slave up again by `id` when it runs, so the form gets °F and not the older °C.
  sendSlaves(slaveRow(1), slaveRow(2, inFahrenheit));
  answerAlert(alerts[0]!.buttons.at(-1));
  expect([choice.units['F-C'], getFormValues(form), ...takeBrokerCalls(mac)]).toEqual([1, [], formatFindQuery(2)]);
});

test('converts a typed limit if somebody else changes the temperature unit of the chosen slave', async () => {
  const { form } = openEditor(openMaster(slaveRow(1), slaveRow(2)));
  mocks.broker.deliver(`PROWT${mac}`, formatReply());
  form.openKeypad('S-OTP');
  form.keypad.handleConfirm('85');
  discardBrokerCalls();
  sendSlaves(slaveRow(1, inFahrenheit), slaveRow(2));
  expect(takeBrokerCalls(mac)).toEqual([formatFindQuery(1)]);
  mocks.broker.deliver(`PROWT${mac}`, formatReply(group.with(10, 176)));
  // The typed 85 °C has become 185 °F for slave 1 and is converted back to 85 for slave 2. The
  // units now differ, so there is no broadcast.
  expect(await submit(form)).toEqual([
    formatWriteCommand(1, 0, group.with(10, 185)),
    formatWriteCommand(2, 0, group.with(10, 85)),
    formatFindQuery(1),
  ]);
});

test('accepts replies over Bluetooth if that is in use, but still sends over the broker', async () => {
  const screen = openMaster(slaveRow(1));
  await advanceTime(500);
  mocks.radio.advertise('near', 'velmorax-7b');
  await advanceTime(600);
  mocks.radio.sendNotification('near', formatReply());
  discardBrokerCalls();
  const { form } = openEditor(screen);
  await flushPromises();
  mocks.radio.sendNotification('near', formatReply());
  expect([getFormValues(form), ...takeBrokerCalls(mac)]).toEqual([
    group,
    formatFindQuery(1),
    '+PROWT 1',
    formatFindQuery(1),
  ]);
});
