import { expect, test, vi } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { currentRollback } from '../../../shell/links/optimistic';
import { mqttClient, mqttInit } from '../../../shell/links/mqtt';
import { takeBrokerCalls } from '../../../testing/mocks';
import {
  big,
  takeGroupCommands,
  mocks,
  fahrenheit,
  openMaster,
  advanceTime,
  row,
  sendSlaves,
  setUpMasterTests,
  takeToastAtTop,
} from '../../../testing/master';
import { mac } from '../../../testing/supply';
import type { BatchRow } from './batchRows';

setUpMasterTests();

function openPanel(...rows: unknown[]) {
  const screen = openMaster(...rows);
  screen.setActiveTab('batch');
  const { batch } = screen;
  const { choice } = batch;
  const all = [...batch.rows.common, ...batch.rows.advanced];
  const findRow = <Is extends BatchRow['is']>(label: string, _is: Is) =>
    all.find(one => one.label === label) as Extract<BatchRow, { is: Is }>;
  const buttons = all.flatMap(one => ('buttons' in one ? one.buttons : []));
  const box = (label: string) => batch.formatValue(findRow(label, 'number')) + batch.unitOf(findRow(label, 'number'));
  return {
    batch,
    buttons,
    box,
    highlightedButtons: () => buttons.filter(button => batch.isHighlighted(button)).map(({ label }) => label),
    tap: (label: string) => batch.toggleSeg(buttons.find(button => button.label === label)!),
    choose: (id?: number) => choice.selectDev(choice.state.devices.find(slave => slave.id === id)),
    chips: () =>
      [...choice.chips.map(({ id }) => id), ...(choice.hasMore ? [`more ${choice.chosenWithoutChip?.id ?? ''}`] : [])]
        .join(' ')
        .trim(),
    selected: (label: string) => batch.selectedLabel(findRow(label, 'select')),
    select: (label: string, place: number) => batch.setSelect(findRow(label, 'select'), place),
    /** Gives the keypad's digits before and behind the point. */
    type(label: string, text: string, unit?: string) {
      batch.edit(findRow(label, 'number'));
      const { maxIntegerDigits, decimalPlaces, allowNegative, value } = batch.keypad.state.request!;
      expect([allowNegative, value]).toEqual([false, '']);
      batch.keypad.handleConfirm(text, unit);
      return `${maxIntegerDigits}.${decimalPlaces}`;
    },
  };
}

test.each([
  ['V-SET', '4.35', '3.2 listcv [255,435] 04.35V', '3.2 listcv [255,435] 04.35V'],
  ['I-SET', '1.5', '1.3 listcc [255,1500] 1.500A', '2.2 listcc [255,150] 01.50A'],
  ['S-LVP', '5', '3.2 S-LVP [255,500] 5V', '3.2 S-LVP [255,500] 5V'],
  ['S-OVP', '5.', '3.2 S-OVP [255,500] 05.00V', '3.2 S-OVP [255,500] 05.00V'],
  ['S-OCP', '0', '1.3 S-OCP [255,0] 0.000A', '2.2 S-OCP [255,0] 00.00A'],
  ['S-OPP', '120', '3.1 S-OPP [255,1200] 120W', '4.0 S-OPP [255,120] 120W'],
  ['S-OHP', '12', '5.0 S-OHP_H [255,12] 12m', '5.0 S-OHP_H [255,12] 12m'],
  ['S-OAH', '1.505', '5.3 S-OAH [255,1505] 1.505Ah', '5.3 S-OAH [255,151] 1.505Ah'],
  ['S-OWH', '1.234', '5.3 S-OWH [255,123] 1.234Wh', '5.3 S-OWH [255,12] 1.234Wh'],
  ['S-OWH', '2 KWh', '5.3 S-OWH [255,200000] 2KWh', '5.3 S-OWH [255,20000] 2KWh'],
  ['S-OTP', '45', '3.0 S-OTP [255,45] 45℃', '3.0 S-OTP [255,45] 45℉'],
  ['S-OOTP', '60', '3.0 S-ETP [255,60] 60℃', '3.0 S-ETP [255,60] 60℉'],
])('%s %s', (label, entry, ...expected) => {
  const panel = openPanel(row(1));
  const [text, unit] = entry.split(' ');
  const outcomes = [{}, { ...big, ...fahrenheit }].map(kind => {
    sendSlaves(row(1, kind), [2], row(3, kind));
    return [panel.type(label, text!, unit), ...takeGroupCommands(), panel.box(label)].join(' ');
  });
  expect(outcomes).toEqual(expected);
});

test('buttons and selects send at once; a new opening keeps only the value boxes', () => {
  const panel = openPanel(row(1), row(7, big));
  for (const button of panel.buttons) panel.batch.toggleSeg(button);
  expect(takeGroupCommands().join(' ').replaceAll('255,', '')).toBe(
    'listsw [1] listsw [0] listclear [1] listclear [2] listclear [3] listclear [4] BUZZER [1] BUZZER [0] LOCK [1] LOCK [0] mppt-sw [1] mppt-sw [0]',
  );
  panel.choose(7);
  panel.tap('OFF');
  expect(panel.highlightedButtons()).toEqual(['Alarm', 'Time', 'Ah', 'Wh', 'Disable', 'Unlock', 'MPPT Disable']);
  expect(panel.selected('Power-on Status')).toBe('Turn On Output');
  panel.select('Power-on Status', 1);
  panel.select('Recall Data Group', 4);
  panel.type('S-OWH', '2', 'KWh');
  expect(takeToastAtTop()).toBe('Command has been sent');
  panel.select('Recall Data Group', 0);
  expect([takeToastAtTop(), panel.selected('Recall Data Group')]).toEqual([undefined, 'None']);
  panel.type('V-SET', '');
  expect([takeToastAtTop(), panel.batch.keypad.state.request?.title]).toEqual(['Value cannot be empty', 'V-SET']);
  expect(takeGroupCommands()).toEqual(['listsw [7,0]', 'S-INI [7,0]', 'listcall [7,3]', 'S-OWH [7,20000]']);

  panel.batch.openPanel();
  expect([panel.highlightedButtons(), panel.selected('Power-on Status'), panel.box('S-OWH')]).toEqual([
    [],
    'Turn On Output',
    '2KWh',
  ]);
  panel.tap('ON');
  expect(takeGroupCommands()).toEqual(['listsw [255,1]']);
});

test('slaves that differ in a unit get a value each, in their own', () => {
  const panel = openPanel(row(1), row(2, big), row(2, big), row(3, fahrenheit), [5]);
  panel.type('I-SET', '1.505');
  panel.type('S-OTP', '45');
  panel.type('S-OOTP', '0');
  panel.type('V-SET', '5');
  expect(takeGroupCommands().join(' ')).toBe(
    'listcc [1,1505] listcc [2,151] listcc [3,1505] S-OTP [1,45] S-OTP [2,45] S-OTP [3,113] S-ETP [1,0] S-ETP [2,0] S-ETP [3,0] listcv [255,500]',
  );
  panel.choose(2);
  expect([panel.type('I-SET', '1.5'), ...takeGroupCommands()]).toEqual(['2.2', 'listcc [2,150]']);
  panel.choose(3);
  expect(panel.box('S-OTP')).toBe('113℉');

  // One that the panel does not offer would still obey a command to all.
  sendSlaves(row(1), row(12, { ...big, 2: 2 }));
  panel.choose();
  panel.type('I-SET', '1.5');
  expect(takeGroupCommands()).toEqual(['listcc [1,1500]']);
});

test('with the broker down there is one alert and no trace, then or later', async () => {
  const panel = openPanel(row(1), row(2, big));
  await advanceTime(500);
  takeBrokerCalls(mac);
  mocks.broker.isUp = false;
  panel.type('I-SET', '1');
  expect(alerts.map(({ title, message }) => `${title}: ${message}`)).toEqual([
    'Error: Failed to send command, please check network connection',
  ]);
  panel.tap('ON');
  panel.select('Recall Data Group', 1);
  const traces = [
    takeToastAtTop(),
    panel.highlightedButtons(),
    panel.box('I-SET'),
    panel.selected('Recall Data Group'),
  ];
  expect(traces).toEqual([undefined, [], '--.--A', 'None']);
  mqttInit();
  await advanceTime(1000);
  expect(takeGroupCommands().filter(step => !/^(\+|findport|devlist)/.test(step))).toEqual([]);
});

test('on a line that dies after the tap there is one alert for all, and the marks go back', () => {
  const panel = openPanel(row(1), row(2, big));
  panel.tap('ON');
  const lost: (() => void)[] = [];
  vi.mocked(mqttClient.publish).mockImplementation(() => Boolean(lost.unshift(currentRollback()!)));
  panel.tap('OFF');
  panel.type('I-SET', '1');
  panel.select('Power-on Status', 1);
  expect([takeToastAtTop(), panel.highlightedButtons(), alerts.length]).toEqual(['Command has been sent', ['OFF'], 0]);
  for (const rollBack of lost) rollBack();
  const marks = [panel.highlightedButtons(), panel.box('I-SET'), panel.selected('Power-on Status')];
  expect([lost.length, alerts.length, ...marks]).toEqual([4, 1, ['ON'], '--.--A', 'Turn On Output']);
});

test('the chips follow the choice; a chosen slave that drops out stays chosen, in its units', () => {
  const panel = openPanel(...[1, 2, 3, 4, 5].map(id => row(id)), row(6, big));
  const chipsAfterChoosing = (id?: number) => (panel.choose(id), panel.chips());
  expect([undefined, 5, 3, 2, 6].map(chipsAfterChoosing)).toEqual([
    '1 2 3 more',
    '4 5 6 more',
    '4 5 6 more 3',
    '2 3 4 more',
    '4 5 6 more',
  ]);
  sendSlaves(row(1), row(2), [6]);
  panel.type('I-SET', '1.5');
  expect([panel.chips(), ...takeGroupCommands()]).toEqual(['1 2 more 6', 'listcc [6,150]']);
  expect(chipsAfterChoosing()).toBe('1 2');
});
