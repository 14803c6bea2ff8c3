import { beforeEach, expect, test, vi } from 'vitest';

import { Screen } from '../../../navigation/Screen';
import { setLanguage } from '../../../shell/i18n';
import { mockKeyboard, mockNavigation, clearToasts } from '../../../testing/mocks';
import { toasts } from '../../../widgets/overlay/overlays';
import { Keypad, type KeypadRequest } from './Keypad';
import { PendingEdit } from './PendingEdit';
import { clampNumberText, truncateLeadingNumber, decimalTextFilter, formatNumberForCommand } from './numberText';

class Page extends Screen {}
let page: Page;
beforeEach(() => {
  setLanguage('en');
  clearToasts();
  page = new Page(mockNavigation());
  page.mount();
});

test.each<[typed: string, shown: string, afterTyping: string | undefined, sent: string | undefined]>([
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
])('formats %j while the user types, when the field is left, and for a command', (typed, ...forms) => {
  const fieldText = clampNumberText(decimalTextFilter(typed, { decimals: 1, negative: true }), -40, 110);
  expect([fieldText, truncateLeadingNumber(fieldText, 1), formatNumberForCommand(fieldText)]).toEqual(forms);
});

test('a field for whole numbers drops the decimals, and text after a number is ignored', () => {
  expect(decimalTextFilter('-75.5', { decimals: 0 })).toBe('75');
  expect(truncateLeadingNumber('-3.456 V', 2)).toBe('-3.45');
});

test.each<[typed: string, more: Partial<KeypadRequest>, sent: string[], toast?: string]>([
  ['110', {}, ['110', '110']],
  ['-40.', {}, ['-40', '-40.']],
  ['110.1', {}, [], 'out of range'],
  ['-', {}, [], 'Cannot be empty'],
  ['0.', {}, ['0', '0.']],
  ['', {}, [], 'Cannot be empty'],
])(
  'the keypad closes after the entry %j, and sends it once or refuses it',
  (typed, requestOptions, expected, toast) => {
    const keypad = new Keypad(page);
    const sent: string[] = [];
    const range = { min: -40, max: 110, errorText: 'out of range' };
    keypad.open({
      title: 'Set',
      value: '--',
      range,
      send: (numberText, entry) => sent.push(numberText, entry.typed),
      ...requestOptions,
    });
    expect(keypad.state.request?.value).toBe('');
    keypad.handleConfirm(typed);
    keypad.handleConfirm(typed);
    expect([sent, toasts.middle?.text, keypad.state.request]).toEqual([expected, toast, undefined]);
  },
);

test('sends a typed text once, when the keyboard closes or the user goes to the next field', () => {
  const hideKeyboard = mockKeyboard();
  const sent: string[] = [];
  const edit = new PendingEdit<'start' | 'stop'>(page, {
    filter: (_, text) => decimalTextFilter(text, { decimals: 1 }),
    commit: (key, numberText) => sent.push(`${key} ${numberText}`),
    onMissingNumber: () => sent.push('missing'),
  });
  edit.startEditing('start', '0.5');
  edit.changeText('start', '1');
  edit.startEditing('stop', undefined);
  expect([edit.getFieldText('start', undefined), edit.getFieldText('stop', '5.0')]).toEqual(['--', '']);
  edit.changeText('stop', '2.55');
  hideKeyboard();
  hideKeyboard();
  edit.startEditing('start', '1.0');
  edit.startEditing('stop', '2.5');
  hideKeyboard();
  for (const textWithoutNumber of ['', '.']) {
    edit.changeText('stop', textWithoutNumber);
    hideKeyboard();
  }
  expect(edit.getFieldText('stop', '2.5')).toBe('2.5');
  expect(sent.splice(0)).toEqual(['start 1', 'stop 2.5', 'missing', 'missing']);
  edit.changeText('start', '3');
  edit.discard('start');
  hideKeyboard();
  expect(sent).toEqual([]);
  // While the screen is closing, the text is kept. It is sent when the screen has closed.
  edit.changeText('start', '4');
  page.navigation.close();
  hideKeyboard();
  edit.onFieldUnmount('start');
  expect(sent).toEqual([]);
  page.unmount();
  hideKeyboard();
  expect(sent).toEqual(['start 4']);
});

test('a number in an old unit is not sent, unless the user has cleared the field since and typed another one', () => {
  const hideKeyboard = mockKeyboard();
  const sent: string[] = [];
  let unit = '℉';
  const edit = new PendingEdit(page, {
    filter: (_key, text) => text,
    commit: (_key, numberText) => sent.push(numberText),
    getUnit: () => unit,
  });
  for (const texts of [['77'], ['77', '7', '', '2', '25']]) {
    unit = '℉';
    edit.startEditing('setPoint', '71.6');
    edit.changeText('setPoint', texts[0]!);
    unit = '℃';
    for (const text of texts.slice(1)) edit.changeText('setPoint', text);
    hideKeyboard();
  }
  expect(sent).toEqual(['25']);
});

// "<" is Backspace, and a space a pause of a second. `pace` is the time between two keys in ms.
test.each<[what: string, keys: string, pace: number, shown: string, sent?: string]>([
  ['the rest of a refused number is refused too', '120.0', 300, '21'],
  ['also if the user types slowly', '2255', 1400, '21'],
  ['also after a pause, if it starts with a 0 or a point', '225 0', 300, '21'],
  ['after a pause, the next key starts a new number', '120.0 21.5', 150, '21.5', '21.5'],
  ['Backspace corrects the refused number', '120<.5', 150, '12.5', '12.5'],
  ['Backspace can also clear it', '2250<<<<18', 150, '18', '18'],
  ['further keys can make a number valid', '25', 150, '25', '25'],
])('after a refused key: %s', (_, keys, pace, shownText, sentNumber) => {
  vi.useFakeTimers();
  const hideKeyboard = mockKeyboard();
  const sent: string[] = [];
  const edit = new PendingEdit(page, {
    filter: (_key, text) => (text && (Number(text) > 110 || Number(text) < 5) ? { restoredText: '21' } : text),
    commit: (_key, numberText) => sent.push(numberText),
  });
  edit.startEditing('setPoint', '21');
  let isSelected = true;
  for (const key of keys) {
    vi.advanceTimersByTime(key === ' ' ? 1000 : pace);
    if (key === ' ') continue;
    const text: string = isSelected ? '' : edit.getFieldText('setPoint', '21');
    isSelected = !edit.changeText('setPoint', key === '<' ? text.slice(0, -1) : text + key);
  }
  expect(edit.getFieldText('setPoint', '21')).toBe(shownText);
  hideKeyboard();
  expect(sent).toEqual(sentNumber ? [sentNumber] : []);
});
