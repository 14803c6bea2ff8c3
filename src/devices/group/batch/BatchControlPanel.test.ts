import { expect, test, vi } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { getRollbackOfCurrentCommand } from '../../../shell/links/optimisticUpdates';
import { mqttClient, mqttInit } from '../../../shell/links/mqtt';
import { discardBrokerCalls } from '../../../testing/mocks';
import {
  bigModel,
  takeGroupCommands,
  mocks,
  inFahrenheit,
  openMaster,
  slaveRow,
  sendSlaves,
  setUpMasterTests,
  takeToastAtTop,
} from '../../../testing/master';
import { advanceTime } from '../../../testing/time';
import type { BatchRow } from './batchRows';

setUpMasterTests();

function openPanel(...rows: unknown[]) {
  const screen = openMaster(...rows);
  screen.setActiveTab('batch');
  const { batch } = screen;
  const { choice } = batch;
  const allRows = [...batch.rows.common, ...batch.rows.advanced];
  /** `_kind` only determines the type. */
  const findRow = <Kind extends BatchRow['kind']>(label: string, _kind: Kind) =>
    allRows.find(row => row.label === label) as Extract<BatchRow, { kind: Kind }>;
  const buttons = allRows.flatMap(row => ('buttons' in row ? row.buttons : []));
  const getBoxText = (label: string) =>
    batch.formatValue(findRow(label, 'number')) + batch.getUnit(findRow(label, 'number'));
  return {
    batch,
    buttons,
    getBoxText,
    highlightedButtons: () => buttons.filter(button => batch.isHighlighted(button)).map(({ label }) => label),
    tap: (label: string) => batch.toggleSeg(buttons.find(button => button.label === label)!),
    chooseSlave: (id?: number) => choice.selectDev(choice.state.devices.find(slave => slave.id === id)),
    getChipTexts: () =>
      [
        ...choice.slavesWithChip.map(({ id }) => id),
        ...(choice.hasMore ? [`more ${choice.chosenWithoutChip?.id ?? ''}`] : []),
      ]
        .join(' ')
        .trim(),
    getSelectedLabel: (label: string) => batch.getSelectedLabel(findRow(label, 'select')),
    selectOption: (label: string, position: number) => batch.setSelect(findRow(label, 'select'), position),
    /** Returns how many digits the keypad accepts before and after the decimal point, for example "3.2". */
    enterNumber(label: string, text: string, unit?: string) {
      batch.editNumber(findRow(label, 'number'));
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
  ['S-OHP', '12', '5.0 S-OHP_H [255,12] 12h', '5.0 S-OHP_H [255,12] 12h'],
  ['S-OAH', '1.505', '5.3 S-OAH [255,1505] 1.505Ah', '5.3 S-OAH [255,151] 1.505Ah'],
  ['S-OWH', '1.234', '5.3 S-OWH [255,123] 1.234Wh', '5.3 S-OWH [255,12] 1.234Wh'],
  ['S-OWH', '2 KWh', '5.3 S-OWH [255,200000] 2KWh', '5.3 S-OWH [255,20000] 2KWh'],
  ['S-OTP', '45', '3.0 S-OTP [255,45] 45℃', '3.0 S-OTP [255,45] 45℉'],
  ['S-OOTP', '60', '3.0 S-ETP [255,60] 60℃', '3.0 S-ETP [255,60] 60℉'],
])('%s %s is sent and shown in the units of the slaves', (label, entry, ...expected) => {
  const panel = openPanel(slaveRow(1));
  const [text, unit] = entry.split(' ');
  const outcomes = [{}, { ...bigModel, ...inFahrenheit }].map(kind => {
    sendSlaves(slaveRow(1, kind), [2], slaveRow(3, kind));
    return [panel.enterNumber(label, text!, unit), ...takeGroupCommands(), panel.getBoxText(label)].join(' ');
  });
  expect(outcomes).toEqual(expected);
});

test('sends the command of a button or select at once, and resets all controls when another slave is chosen or the panel opens again, except for the voltage and the current of all slaves', () => {
  const panel = openPanel(slaveRow(1), slaveRow(7, bigModel));
  for (const button of panel.buttons) panel.batch.toggleSeg(button);
  expect(takeGroupCommands().join(' ').replaceAll('255,', '')).toBe(
    'listsw [1] listsw [0] listclear [1] listclear [2] listclear [3] listclear [4] BUZZER [1] BUZZER [0] LOCK [1] LOCK [0] mppt-sw [1] mppt-sw [0]',
  );
  panel.chooseSlave(7);
  panel.tap('OFF');
  expect(panel.highlightedButtons()).toEqual(['OFF']);
  expect([panel.getSelectedLabel('Power-on Status'), panel.getSelectedLabel('Recall Data Group')]).toEqual([
    '--',
    'None',
  ]);
  panel.selectOption('Power-on Status', 1);
  panel.selectOption('Recall Data Group', 4);
  panel.enterNumber('S-OWH', '2', 'KWh');
  expect(takeToastAtTop()).toBe('Command has been sent');
  panel.selectOption('Recall Data Group', 0);
  expect([takeToastAtTop(), panel.getSelectedLabel('Recall Data Group')]).toEqual([undefined, 'None']);
  panel.enterNumber('V-SET', '');
  expect([takeToastAtTop(), panel.batch.keypad.state.request?.title]).toEqual(['Value cannot be empty', 'V-SET']);
  expect(takeGroupCommands()).toEqual(['listsw [7,0]', 'S-INI [7,0]', 'listcall [7,3]', 'S-OWH [7,20000]']);

  panel.batch.openPanel();
  expect([panel.highlightedButtons(), panel.getSelectedLabel('Power-on Status'), panel.getBoxText('S-OWH')]).toEqual([
    [],
    '--',
    '--.--Wh',
  ]);
  panel.tap('ON');
  expect(takeGroupCommands()).toEqual(['listsw [255,1]']);
  panel.enterNumber('V-SET', '5');
  panel.batch.openPanel();
  expect([panel.highlightedButtons(), panel.getBoxText('V-SET')]).toEqual([[], '05.00V']);
});

test('sends each slave a value in its own units if the units differ', () => {
  const panel = openPanel(slaveRow(1), slaveRow(2, bigModel), slaveRow(2, bigModel), slaveRow(3, inFahrenheit), [5]);
  panel.enterNumber('I-SET', '1.505');
  panel.enterNumber('S-OTP', '45');
  panel.enterNumber('S-OOTP', '0');
  panel.enterNumber('V-SET', '5');
  expect(takeGroupCommands().join(' ')).toBe(
    'listcc [1,1505] listcc [2,151] listcc [3,1505] S-OTP [1,45] S-OTP [2,45] S-OTP [3,113] S-ETP [1,0] S-ETP [2,0] S-ETP [3,0] listcv [255,500]',
  );
  panel.chooseSlave(2);
  expect([panel.enterNumber('I-SET', '1.5'), ...takeGroupCommands()]).toEqual(['2.2', 'listcc [2,150]']);
  panel.chooseSlave(3);
  expect(panel.getBoxText('S-OTP')).toBe('--.--℉');

  // The user can't choose slave 12, but it is on the bus.
  sendSlaves(slaveRow(1), slaveRow(12, { ...bigModel, onlineState: 2 }));
  panel.chooseSlave();
  panel.enterNumber('I-SET', '1.5');
  expect(takeGroupCommands()).toEqual(['listcc [1,1500]', 'listcc [12,150]']);
});

test('shows one alert and changes no control if the broker is disconnected, and sends nothing after the reconnect', async () => {
  const panel = openPanel(slaveRow(1), slaveRow(2, bigModel));
  await advanceTime(500);
  discardBrokerCalls();
  mocks.broker.isConnected = false;
  panel.enterNumber('I-SET', '1');
  expect(alerts.map(({ title, message }) => `${title}: ${message}`)).toEqual([
    'Error: Failed to send command, please check network connection',
  ]);
  panel.tap('ON');
  panel.selectOption('Recall Data Group', 1);
  const shownValues = [
    takeToastAtTop(),
    panel.highlightedButtons(),
    panel.getBoxText('I-SET'),
    panel.getSelectedLabel('Recall Data Group'),
  ];
  expect(shownValues).toEqual([undefined, [], '--.--A', 'None']);
  mqttInit();
  await advanceTime(1000);
  expect(takeGroupCommands().filter(step => !/^(\+|findport|devlist)/.test(step))).toEqual([]);
});

test('shows one alert and rolls back all controls if several commands are lost', () => {
  const panel = openPanel(slaveRow(1), slaveRow(2, bigModel));
  panel.tap('ON');
  const rollbacks: (() => void)[] = [];
  vi.mocked(mqttClient.publish).mockImplementation(() => Boolean(rollbacks.unshift(getRollbackOfCurrentCommand()!)));
  panel.tap('OFF');
  panel.enterNumber('I-SET', '1');
  panel.selectOption('Power-on Status', 1);
  expect([takeToastAtTop(), panel.highlightedButtons(), alerts.length]).toEqual(['Command has been sent', ['OFF'], 0]);
  for (const rollBack of rollbacks) rollBack();
  const shownValues = [
    panel.highlightedButtons(),
    panel.getBoxText('I-SET'),
    panel.getSelectedLabel('Power-on Status'),
  ];
  expect([rollbacks.length, alerts.length, ...shownValues]).toEqual([4, 1, ['ON'], '--.--A', '--']);
});

test('a command for one slave that is lost after the user has chosen another one changes nothing', () => {
  const panel = openPanel(slaveRow(1), slaveRow(2));
  panel.chooseSlave(1);
  panel.tap('ON');
  panel.enterNumber('V-SET', '14');
  let rollBack: (() => void) | undefined;
  vi.mocked(mqttClient.publish).mockImplementationOnce(() => Boolean((rollBack = getRollbackOfCurrentCommand())));
  panel.tap('OFF');
  panel.chooseSlave(1);
  expect([panel.highlightedButtons(), panel.getBoxText('V-SET')]).toEqual([['OFF'], '14.00V']);
  panel.chooseSlave(2);
  rollBack!();
  expect([panel.highlightedButtons(), panel.getBoxText('V-SET')]).toEqual([[], '--.--V']);
});

test('a voltage for all slaves disappears if its command is lost, even if the panel was opened again meanwhile', () => {
  const panel = openPanel(slaveRow(1), slaveRow(2));
  let rollBack: (() => void) | undefined;
  vi.mocked(mqttClient.publish).mockImplementationOnce(() => Boolean((rollBack = getRollbackOfCurrentCommand())));
  panel.enterNumber('V-SET', '14');
  panel.batch.openPanel();
  expect(panel.getBoxText('V-SET')).toBe('14.00V');
  rollBack!();
  expect(panel.getBoxText('V-SET')).toBe('--.--V');
});

test('shows a sent value only until the master reports another one, except for lists that may be older than the command', async () => {
  const [slave1, slave2] = [
    slaveRow(1, { output: 1, setVoltage: 1400, setCurrent: 2000 }),
    slaveRow(2, { ...bigModel, output: 2, setVoltage: 500, setCurrent: 150 }),
  ];
  const panel = openPanel(slave1, slave2, [3]);
  const shownValues = () => [...panel.highlightedButtons(), panel.getBoxText('V-SET'), panel.getBoxText('I-SET')];
  const sendValues = () => {
    panel.tap('OFF');
    panel.enterNumber('V-SET', '5');
    panel.enterNumber('I-SET', '1.5');
  };
  sendValues();
  sendSlaves(slave1, slave2, [3]);
  expect(shownValues()).toEqual(['OFF', '05.00V', '1.500A']);
  await advanceTime(4000);
  // Slave 1 reports a rounding error. The output of slave 2 is off, because the slave itself is switched off.
  sendSlaves(slaveRow(1, { output: 0, setVoltage: 499, setCurrent: 1500 }), slave2, [3]);
  const hasUnacknowledgedMessages = vi.spyOn(mqttClient, 'hasUnacknowledgedMessages', 'get').mockReturnValue(true);
  sendSlaves(slave1, slave2, [3]);
  hasUnacknowledgedMessages.mockReturnValue(false);
  expect(shownValues()).toEqual(['OFF', '05.00V', '1.500A']);
  sendSlaves(slave1, slave2, [3]);
  expect(shownValues()).toEqual(['--.--V', '--.--A']);

  panel.chooseSlave(2);
  sendValues();
  await advanceTime(4000);
  sendSlaves(slave1, slave2, [3]);
  expect(shownValues()).toEqual(['OFF', '05.00V', '01.50A']);
});

test('moves the chips to the chosen slave, and keeps using its units when it goes offline', () => {
  const panel = openPanel(...[1, 2, 3, 4, 5].map(id => slaveRow(id)), slaveRow(6, bigModel));
  const chipsAfterChoosing = (id?: number) => {
    panel.chooseSlave(id);
    return panel.getChipTexts();
  };
  expect([undefined, 5, 3, 2, 6].map(chipsAfterChoosing)).toEqual([
    '1 2 3 more',
    '4 5 6 more',
    '4 5 6 more 3',
    '2 3 4 more',
    '4 5 6 more',
  ]);
  sendSlaves(slaveRow(1), slaveRow(2), [6]);
  panel.enterNumber('I-SET', '1.5');
  expect([panel.getChipTexts(), ...takeGroupCommands()]).toEqual(['1 2 more 6', 'listcc [6,150]']);
  expect(chipsAfterChoosing()).toBe('1 2');
});
