import { expect, test } from 'vitest';

import { toasted } from '../../../testing/desk';
import { sent, told, testThermostatSettings } from '../../../testing/thermostatSettings';
import { addressField, type RegulatorSettings } from './RegulatorSettings';

const { desk, open, tellRecord } = testThermostatSettings();

async function editing() {
  const page = await open('regulator');
  const { edit } = page.screen as RegulatorSettings;
  tellRecord();
  edit.focus(addressField, '5');
  return { ...page, edit, shown: () => edit.shown(addressField, '5') };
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
    expect([shown(), toasted()]).toEqual([address, toast]);
    desk.hideKeyboard();
    desk.hideKeyboard();
    expect([sent(), shown()]).toEqual([toast ? [] : [told('SlaveAdd', address)], '5']);
  },
);

test('an emptied address stays in edit, and an abandoned one is never sent', async () => {
  const { edit, shown, place, tap } = await editing();
  edit.type(addressField, '');
  desk.hideKeyboard();
  expect([shown(), toasted()]).toEqual(['', 'Cannot be empty']);
  for (const leave of [() => tap('name'), () => place.cover(true)]) {
    edit.type(addressField, '9');
    leave();
    desk.hideKeyboard();
  }
  expect(sent()).toEqual([]);
});

test('the first zone is not sent, and before the first record the cloud records get "%"', async () => {
  const { place, tap } = await open('regulator');
  tap('zone', 'UTC-12');
  tap('records');
  expect([sent(), place.opened[0]?.[1]]).toMatchObject([[], { wenDuDanWei: '%', isUnitGuessed: true }]);
});
