import { expect, test } from 'vitest';

import { formatChartCurrent, formats } from './formats';
import {
  createRegisterKeypad,
  parseSupplyStatus,
  type RegisterName,
  formatRegister,
  smallPercent,
  type EditableRegister,
  getRegisterUnit,
} from './registers';

const [small, big] = [24_576, 24_577];
const supplyWith = (model: number, values: Record<number, unknown>) =>
  parseSupplyStatus(Object.assign(Array<unknown>(41).fill(0), { 32: model }, values));

// Register, position, raw value, displayed text on a small and on a big model.
test.each<[RegisterName, number, unknown, string, string?]>([
  ['voltage', 0, 500, '05.00V'],
  ['voltage', 0, '1200', '12.00V'],
  ['voltage', 0, 'hot', '--V'],
  ['current', 1, 550, '0.550A', '05.50A'],
  ['power', 2, 12_345, '123.4W', '1234.5W'],
  ['power', 2, 0, '00.00W', '000.0W'],
  ['input', 3, 900, '9.00V'],
  ['capacity', 4, 125, '0.125Ah'],
  ['energy', 5, 123_455, '123.46Wh'],
  ['temperature', 9, -53, '-5.3\u00baC'],
  ['probe', 10, 8888, '--\u00baC'],
  ['S-OWH', 29, 99_999, '999.99Wh', '9999.9Wh'],
  ['S-OWH', 29, 100_000, '1000.00Wh', '10.0KWh'],
  ['S-OWH', 29, 1_000_000, '10.00KWh', '100.0KWh'],
])('formats %s at position %i: %s as %s', (name, at, raw, onSmall, onBig = onSmall) => {
  const texts = [small, big]
    .map(model => supplyWith(model, { [at]: raw }))
    .map(s => formatRegister(s, name) + getRegisterUnit(s, name));
  expect(texts).toEqual([onSmall, onBig]);
});

// Register, position, reported raw value, typed text. Then for a small and a big model: displayed text, initial text of
// the keypad, its number of digits, and the raw value that is sent.
test.each<[EditableRegister, number, number, string, string, string?]>([
  ['V-SET', 12, 500, '-1.15', '5.00 5.00 -3.2 -115'],
  ['I-SET', 13, 150, '1.5', '0.150 0.150 1.3 1500', '01.50 1.50 2.2 150'],
  ['S-LVP', 22, 1000, '12.34', '10.00 10.00 3.2 1234'],
  ['S-OVP', 23, 3000, '0', '30.00 30.00 3.2 0'],
  ['S-OCP', 24, 1050, '2', '1.050 1.050 1.3 2000', '10.50 10.50 2.2 200'],
  ['S-OPP', 25, 50, '12', '05.00 5.0 3.1 120', '50.0 50 4.0 12'],
  ['S-OHP_H', 26, 0, '2', '0 0 2.0 2'],
  ['S-OHP_M', 27, 30, '75', '30 30 2.0 75'],
  ['S-OAH', 28, 12_345, '1.005', '12.345 12.345 5.3 1005', '123.45 123.45 5.3 101'],
  ['S-OWH', 29, 200, '2 Wh', '2.00 2.00 5.3 200', '20.0 20.0 5.3 20'],
  ['S-OWH', 29, 2_500_000, '2 KWh', '25.00 25.00 5.3 200000', '250.0 250.0 5.3 20000'],
  ['S-OTP', 30, 80, '150', '80 80 3.0 150'],
  ['S-ETP', 36, 60, '70', '60 60 3.0 70'],
])(
  'opens the keypad for %s at position %i with %i, and sends the raw value of %s',
  (name, at, raw, entry, onSmall, onBig = onSmall) => {
    const [typed = '', unit = ''] = entry.split(' ');
    const results = [small, big].map(model => {
      const supply = supplyWith(model, { [at]: raw });
      let sent: number | undefined;
      const row = createRegisterKeypad(supply, name, out => (sent = out));
      row.send(typed, { typed, unit });
      const digits = `${row.allowNegative ? '-' : ''}${row.maxIntegerDigits}.${row.decimalPlaces}`;
      return [formatRegister(supply, name), row.value, digits, sent].join(' ');
    });
    expect(results).toEqual([onSmall, onBig]);
  },
);

test.each([
  [0, 3000, '0.0'],
  [10, 3000, '0.3'],
  [1215, 3000, '41'],
  [3150, 3000, '105'],
  [1200, 0, undefined],
  [1200, '--', undefined],
])('%s of %s is %s percent, for voltage and power on small and big models', (raw, limit, percent) => {
  for (const model of [small, big]) {
    const supply = supplyWith(model, { 0: raw, 23: limit, 2: raw * 10, 25: limit });
    expect([smallPercent(supply, 'voltage', 'S-OVP'), smallPercent(supply, 'power', 'S-OPP')]).toEqual([
      percent,
      percent,
    ]);
  }
});

// In the order of `formats`: voltage, current, big current, number, power, big power. Last the chart's current.
test.each([
  [5, '05.00 5.000 05.00 05.00 05.00 05.0 5.000'],
  ['12.345', '12.35 12.345 12.34 12.34 12.34 12.3 12.34'],
  [1.001, '01.00 1.001 01.00 01.00 01.00 01.0 1.001'],
  [0.29, '00.29 0.290 00.29 00.29 00.29 00.2 0.290'],
  [999.999, '1000.00 999.999 999.99 999.99 999.9 999.9 999.9'],
  [1234.567, '1234.57 1234.567 1000 1234.56 1234 1234.5 1234'],
  [-5, '-5.00 -5.000 -05.00 -05.00 -05.00 -05.0 -5.000'],
  [-0.0005, '00.00 -0.001 -00.00 -00.00 -00.00 -00.0 -0.001'],
  ['', '00.00 0.000 00.00 00.00 00.00 000.0 0.000'],
  ['abc', '-- -- -- -- -- -- --'],
  [null, '-- -- -- -- -- -- --'],
])('formats %s in each format', (value, texts) => {
  const allFormats = [...Object.values(formats), formatChartCurrent];
  expect(allFormats.map(format => format(value)).join(' ')).toBe(texts);
});
