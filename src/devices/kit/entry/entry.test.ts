import { beforeEach, expect, test } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { speak } from '../../../shell/i18n';
import { testKeyboard, testPlace } from '../../../testing/desk';
import { toasts } from '../../../widgets/overlay/overlays';
import { Keypad, type KeypadRow } from './Keypad';
import { PendingEdit } from './PendingEdit';
import { bounded, cleanedUp, decimalTextFilter, onWire } from './typed';

class Page extends Screen {}
let page: Page;
beforeEach(() => {
  speak('en');
  toasts.middle = undefined;
  page = new Page(testPlace());
  page.begin();
});

test.each<[typed: string, held: string, left: string | undefined, out: string | undefined]>([
  ['25.0', '25.0', '25.0', '25.0'],
  ['12.345', '12.3', '12.3', '12.3'],
  ['1..5', '1.5', '1.5', '1.5'],
  ['12.', '12.', '12.0', '12'],
  ['.55', '.55', '0.5', '0.55'],
  ['07.5', '07.5', '7.5', '7.5'],
  ['007', '7', '7.0', '7'],
  ['--5', '-5', '-5.0', '-5'],
  ['7-5', '7', '7.0', '7'],
  ['-0.', '-0.', '0.0', '0'],
  ['-45', '-40', '-40.0', '-40'],
  ['150', '110', '110.0', '110'],
  ['-', '-', undefined, undefined],
  ['.', '.', undefined, undefined],
  ['NaN', '', undefined, undefined],
])('%j while typing, on leaving and on the wire', (typed, ...forms) => {
  const held = bounded(decimalTextFilter(typed, { decimals: 1, negative: true }), -40, 110);
  expect([held, cleanedUp(held, 1), onWire(held)]).toEqual(forms);
});

test('a field of whole numbers keeps those before the point; a free one counts by the number at its start', () => {
  expect(decimalTextFilter('-75.5', { decimals: 0 })).toBe('75');
  expect(cleanedUp('-3.456 V', 2)).toBe('-3.45');
});

test.each<[typed: string, more: Partial<KeypadRow>, sent: string[], toast?: string]>([
  ['110', {}, ['110', '110']],
  ['-40.', {}, ['-40', '-40.']],
  ['110.1', {}, [], 'out of range'],
  ['-', {}, [], 'Cannot be empty'],
  ['', { whenEmpty: '0' }, ['0', '']],
])('the keypad closes on %j, and sends once or refuses', (typed, more, expected, toast) => {
  const keypad = new Keypad(page);
  const sent: string[] = [];
  const range = { least: -40, most: 110, refusal: 'out of range' };
  keypad.open({ title: 'Set', value: '--', range, send: (number, entry) => sent.push(number, entry.typed), ...more });
  expect(keypad.state.row?.value).toBe('');
  keypad.handleConfirm(typed);
  keypad.handleConfirm(typed);
  expect([sent, toasts.middle?.text, keypad.state.row]).toEqual([expected, toast, undefined]);
});

test('what is typed, and nothing else, goes out once, when the keyboard goes or the next field is typed in', () => {
  const hide = testKeyboard();
  const sent: string[] = [];
  const edit = new PendingEdit<'start' | 'stop'>(page, {
    filter: (_, text) => decimalTextFilter(text, { decimals: 1 }),
    commit: (key, text) => sent.push(`${key} ${text}`),
  });
  edit.open();
  edit.focus('start', '0.5');
  edit.type('start', '1');
  edit.focus('stop', undefined);
  expect([edit.shown('start', undefined), edit.shown('stop', '5.0')]).toEqual(['--', '']);
  edit.type('stop', '2.55');
  hide();
  hide();
  edit.focus('start', '1.0');
  edit.focus('stop', '2.5');
  hide();
  expect(sent.splice(0)).toEqual(['start 1', 'stop 2.5']);
  edit.type('start', '3');
  edit.drop('start');
  hide();
  expect(sent).toEqual([]);
  // A finger draws the page back, and the field goes with it.
  edit.type('start', '4');
  page.place.close();
  hide();
  edit.gone('start');
  expect(sent).toEqual([]);
  page.end();
  hide();
  expect(sent).toEqual(['start 4']);
});
