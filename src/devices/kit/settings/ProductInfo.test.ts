import { expect, test } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { testBackEnd, toasted } from '../../../testing/desk';
import { settle, testThermostatSettings } from '../../../testing/thermostatSettings';

const { desk, open } = testThermostatSettings();

const rename = '/api/userDevice/updateUserDeviceName';
const remove = '/api/userDevice/deleteUserDevice';

test('a model without a name ends the look-ups; lost requests are told', async () => {
  await open('page03', { chanPinXingHao: null });
  expect(desk.backEnd.asked).toMatchObject([{ query: { configKey: 'GUJIANBANBEN--' }, text: '{}' }]);
  testBackEnd();
  await open('thermostat');
  expect(alerts.map(({ message }) => message)).toEqual(['TypeError: no answer', 'ERR00077TypeError: no answer']);
});

test.each([
  [{ successMsg: ['renamed'] }, '(a"b)', 'renamed', ['refSheBeiFenLei'], []],
  [{ success: false, errorMsg: ['Please login again'] }, 'Kiln', 'Please login again', ['refSheBeiFenLei'], []],
  [() => undefined, 'Kiln', undefined, [], ['TypeError: no answer']],
])(
  'a typed name stands in its row and travels on, unless the back end refuses it: %j',
  async (answer, name, toast, emitted, alerted) => {
    desk.backEnd.answers[rename] = answer;
    const { screen, place, tap, line } = await open('thermostat');
    tap('name');
    const { binding } = screen.info;
    binding.state.updateNickName = '(a"b)';
    expect([line('name'), screen.info.nickName]).toEqual(['Product nameNot saved=(a"b)>', '(a"b)']);
    void binding.xiuGaiNickName();
    expect(binding.state.isShowUpdateName).toBe(false);
    await settle();
    expect(desk.backEnd.asked.at(-1)?.text).toBe('{businessId:"b1",nickName:"(a\\"b)"}');
    expect([toasted(), desk.events, alerts.map(({ message }) => message)]).toEqual([toast, emitted, alerted]);
    expect(line('name')).toBe(`Product name${name === 'Kiln' ? 'Not saved' : ''}=(a"b)>`);
    tap('records');
    expect(place.opened).toMatchObject([[expect.any(String), { nickName: name, title: 'Kiln' }]]);
  },
);

test.each([
  [{ successMsg: ['gone'] }, 'gone', ['refWenDuParam', 'refSheBeiFenLei'], 1, []],
  [{ success: false, errorMsg: ['no'] }, 'no', ['refWenDuParam'], 0, []],
  [{ success: false, errorMsg: ['请重新登录'] }, undefined, ['refWenDuParam'], 0, ['SignedOut']],
  [() => undefined, undefined, ['refWenDuParam'], 0, []],
])('a delete answered with %j', async (answer, toast, emitted, closed, opened) => {
  desk.backEnd.answers[remove] = answer;
  const { screen, place } = await open('thermostat');
  void screen.info.binding.shanChuSheBei();
  await settle();
  screen.end();
  expect([toasted(), desk.events, place.closed, alerts.length]).toEqual([toast, emitted, closed, 0]);
  expect(place.opened.map(([route]) => route)).toEqual(opened);
});

test('the list hears of a delete whose page was left before the answer', async () => {
  desk.backEnd.answers[remove] = {};
  const { screen, place } = await open('page04');
  void screen.info.binding.shanChuSheBei();
  screen.end();
  await settle();
  expect([desk.events, place.closed]).toEqual([['refSheBeiFenLei'], 0]);
});
