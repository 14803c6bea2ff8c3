import { expect, test } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { mockBackEnd, takeToast } from '../../../testing/mocks';
import { waitForAnswers, setUpThermostatSettingsTests } from '../../../testing/thermostatSettings';

const { mocks, open } = setUpThermostatSettingsTests();

const renamePath = '/api/userDevice/updateUserDeviceName';
const deletePath = '/api/userDevice/deleteUserDevice';

test('requests no firmware for a model without a name, and shows an alert for requests without a response', async () => {
  await open('page03', { chanPinXingHao: null });
  expect(mocks.backEnd.requests).toMatchObject([{ query: { configKey: 'GUJIANBANBEN--' }, text: '{}' }]);
  mockBackEnd();
  await open('thermostat');
  expect(alerts.map(({ message }) => message)).toEqual(['Network error', 'ERR00077 Network error']);
});

test.each([
  [{ successMsg: ['renamed'] }, '(a"b)', 'renamed', ['refSheBeiFenLei'], []],
  [{ success: false, errorMsg: ['Please login again'] }, 'Kiln', 'Please login again', ['refSheBeiFenLei'], []],
  [() => undefined, 'Kiln', undefined, [], ['Network error']],
])(
  'shows a typed name and passes it to other screens, unless the back end refuses it: %j',
  async (answer, name, expectedToast, expectedEvents, expectedAlerts) => {
    mocks.backEnd.answers[renamePath] = answer;
    const { screen, navigation, tap, line } = await open('thermostat');
    tap('name');
    const { binding } = screen.info;
    binding.state.updateNickName = '(a"b)';
    expect([line('name'), screen.info.nickName]).toEqual(['Product nameNot saved=(a"b)>', '(a"b)']);
    void binding.xiuGaiNickName();
    expect(binding.state.isShowUpdateName).toBe(false);
    await waitForAnswers();
    expect(mocks.backEnd.requests.at(-1)?.text).toBe('{businessId:"b1",nickName:"(a\\"b)"}');
    expect([takeToast(), mocks.events, alerts.map(({ message }) => message)]).toEqual([
      expectedToast,
      expectedEvents,
      expectedAlerts,
    ]);
    expect(line('name')).toBe(`Product name${name === 'Kiln' ? 'Not saved' : ''}=(a"b)>`);
    tap('records');
    expect(navigation.openedRoutes).toMatchObject([[expect.any(String), { nickName: name, title: 'Kiln' }]]);
  },
);

test.each([
  [{ successMsg: ['gone'] }, 'gone', ['refWenDuParam', 'refSheBeiFenLei'], 1, []],
  [{ success: false, errorMsg: ['no'] }, 'no', ['refWenDuParam'], 0, []],
  [{ success: false, errorMsg: ['请重新登录'] }, undefined, ['refWenDuParam'], 0, ['SignedOut']],
  [() => undefined, 'No answer has come. It is not known whether this was done.', ['refWenDuParam'], 0, []],
])(
  'closes the page only if the back end has deleted the device: %j',
  async (answer, expectedToast, expectedEvents, expectedCloseCount, expectedRoutes) => {
    mocks.backEnd.answers[deletePath] = answer;
    const { screen, navigation } = await open('thermostat');
    void screen.info.binding.shanChuSheBei();
    await waitForAnswers();
    screen.unmount();
    expect([takeToast(), mocks.events, navigation.closeCount, alerts.length]).toEqual([
      expectedToast,
      expectedEvents,
      expectedCloseCount,
      0,
    ]);
    expect(navigation.openedRoutes.map(([route]) => route)).toEqual(expectedRoutes);
  },
);

test('refreshes the device list if the page was closed before the device was deleted', async () => {
  mocks.backEnd.answers[deletePath] = {};
  const { screen, navigation } = await open('page04');
  void screen.info.binding.shanChuSheBei();
  screen.unmount();
  await waitForAnswers();
  expect([mocks.events, navigation.closeCount]).toEqual([['refSheBeiFenLei'], 0]);
});
