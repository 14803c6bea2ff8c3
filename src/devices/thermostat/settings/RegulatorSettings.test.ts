import { expect, test } from 'vitest';

import { takeToast } from '../../../testing/mocks';
import { takeCalls, commandText, setUpThermostatSettingsTests } from '../../../testing/thermostatSettings';
import { addressField, type RegulatorSettings } from './RegulatorSettings';

const { mocks, open, sendSettingRecord } = setUpThermostatSettingsTests();

async function startEditingAddress() {
  const page = await open('regulator');
  const { pendingEdit } = page.screen as RegulatorSettings;
  sendSettingRecord();
  pendingEdit.startEditing(addressField, '5');
  return { ...page, pendingEdit, getShownText: () => pendingEdit.getFieldText(addressField, '5') };
}

test.each([
  ['007', '7', undefined],
  ['1a2', '12', undefined],
  ['247', '247', undefined],
  ['248', '5', 'Between 1~247'],
  ['0', '5', 'Between 1~247'],
  ['-', '5', 'Between 1~247'],
])(
  'shows the address "%s" as "%s", and sends it when the keyboard closes, unless it was refused',
  async (typed, address, toast) => {
    const { pendingEdit, getShownText } = await startEditingAddress();
    pendingEdit.changeText(addressField, typed);
    expect([getShownText(), takeToast()]).toEqual([address, toast]);
    mocks.hideKeyboard();
    mocks.hideKeyboard();
    expect([takeCalls(), getShownText()]).toEqual([toast ? [] : [commandText('SlaveAdd', address)], '5']);
  },
);

test('never sends an empty address, or an address that the user has abandoned', async () => {
  const { pendingEdit, getShownText, navigation, tap } = await startEditingAddress();
  pendingEdit.changeText(addressField, '');
  mocks.hideKeyboard();
  expect([getShownText(), takeToast()]).toEqual(['5', 'Cannot be empty']);
  for (const leave of [() => tap('name'), () => navigation.setCovered(true)]) {
    pendingEdit.changeText(addressField, '9');
    leave();
    mocks.hideKeyboard();
  }
  expect(takeCalls()).toEqual([]);
});

test('never sends the first time zone, and opens the cloud records without a unit until it is known', async () => {
  const { navigation, tap } = await open('regulator', { wenDuParam: [] });
  tap('zone', 'UTC-12');
  tap('records');
  expect([takeCalls(), navigation.openedRoutes[0]?.[1]]).toMatchObject([[], { wenDuDanWei: undefined }]);
});
