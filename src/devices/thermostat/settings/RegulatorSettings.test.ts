import { expect, test } from 'vitest';

import { takeToast } from '../../../testing/mocks';
import { takeCalls, commandText, setUpThermostatSettingsTests } from '../../../testing/thermostatSettings';
import { addressField, type RegulatorSettings } from './RegulatorSettings';

const { mocks, open, sendSettingRecord } = setUpThermostatSettingsTests();

async function editing() {
  const page = await open('regulator');
  const { edit } = page.screen as RegulatorSettings;
  sendSettingRecord();
  edit.focus(addressField, '5');
  return { ...page, edit, shown: () => edit.textFor(addressField, '5') };
}

test.each([
  ['007', '7', undefined],
  ['1a2', '12', undefined],
  ['247', '247', undefined],
  ['248', '5', 'Between 1~247'],
  ['0', '5', 'Between 1~247'],
  ['-', '5', 'Between 1~247'],
])(
  'of the address %s stands %s, which goes out when the keyboard goes, unless it is the old one',
  async (typed, address, toast) => {
    const { edit, shown } = await editing();
    edit.type(addressField, typed);
    expect([shown(), takeToast()]).toEqual([address, toast]);
    mocks.hideKeyboard();
    mocks.hideKeyboard();
    expect([takeCalls(), shown()]).toEqual([toast ? [] : [commandText('SlaveAdd', address)], '5']);
  },
);

test('an emptied address stays in edit, and an abandoned one is never sent', async () => {
  const { edit, shown, navigation, tap } = await editing();
  edit.type(addressField, '');
  mocks.hideKeyboard();
  expect([shown(), takeToast()]).toEqual(['', 'Cannot be empty']);
  for (const leave of [() => tap('name'), () => navigation.setCovered(true)]) {
    edit.type(addressField, '9');
    leave();
    mocks.hideKeyboard();
  }
  expect(takeCalls()).toEqual([]);
});

test('the first zone is not sent, and before the first record the cloud records get "%"', async () => {
  const { navigation, tap } = await open('regulator');
  tap('zone', 'UTC-12');
  tap('records');
  expect([takeCalls(), navigation.openedRoutes[0]?.[1]]).toMatchObject([[], { wenDuDanWei: '%', isUnitGuessed: true }]);
});
