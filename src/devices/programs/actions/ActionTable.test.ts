import { describe, expect, test, vi } from 'vitest';

import { takeToast, discardBrokerCalls } from '../../../testing/mocks';
import {
  commandText,
  queryAsCommand,
  confirmAlert,
  openProgramScreen,
  queryText,
  sendReply,
  samples,
  sendReport,
  takeProgramCalls,
  subscribeCall,
  setUpProgramTests,
} from '../../../testing/programs';
import { ActionTable, tables } from './ActionTable';
import type { NumberDraft } from '../numbers/NumberDraft';

setUpProgramTests();

describe('the action table', () => {
  const getRowTexts = ({ actions }: ActionTable) => actions.map(({ cells }) => cells.map(({ text }) => text).join(' '));
  /** Returns the positions of the rows that have a save button. */
  const getUnsavedRows = (table: ActionTable) =>
    table.actions.flatMap((action, n) => (table.isUnsaved(action) ? [n + 1] : []));
  const isOverlayVisible = ({ busy }: ActionTable) => busy.state.kaiGuanZheZhao;
  const typeIntoCells = (table: ActionTable, cells: readonly NumberDraft[], ...texts: string[]) =>
    texts.forEach((text, n) => table.editing.typeText(cells[n]!, text));

  test('of a supply saves only the selected row, adds one new row at a time, and removes a deleted row', () => {
    const table = openProgramScreen(ActionTable, tables.supply, { fixNumber: 100 });
    expect(takeProgramCalls()).toEqual([subscribeCall, commandText('rAiList', [3])]);
    table.addNewAction();
    sendReport([[0], samples.supplySequences.row]);
    expect([table.actions, isOverlayVisible(table)]).toEqual([[], true]);
    sendReport([[3], [1, 3, 115, 150, 20], 'text', [3, 3, 1]]);
    table.addNewAction();
    table.addNewAction();
    expect(getRowTexts(table)).toEqual(['1.15 1.50 20', '  ']);

    const [first, added] = [table.actions[0]!, table.actions[1]!];
    typeIntoCells(table, first.cells, '9');
    typeIntoCells(table, added.cells, '12.345', '');
    table.saveAction(added);
    expect([takeProgramCalls(), takeToast()]).toEqual([[], 'Cannot be empty']);
    table.editing.typeText(added.cells[2]!, '12.');
    table.saveAction(added);
    expect([takeProgramCalls(), takeToast()]).toEqual([[], 'Cannot be empty']);
    typeIntoCells(table, added.cells, '12.345', '0', '12.');
    const saveAddedRow = () => {
      table.saveAction(added);
      table.editing.blur(added.cells[2]!);
      sendReport([[3], [1, 3, 115, 150, 20]]);
      expect(takeProgramCalls()).toEqual([
        commandText('rAiList', [3]),
        commandText('wListAction', [2, 3, 1234, 0, 12]),
      ]);
    };
    saveAddedRow();
    sendReply('wListAction', 3, 2, 7);
    expect([takeToast(), table.canAdd, getUnsavedRows(table), isOverlayVisible(table)]).toEqual([
      'error code:7',
      false,
      [1, 2],
      false,
    ]);
    saveAddedRow();
    expect(isOverlayVisible(table)).toBe(true);
    sendReply('wListAction', 3, 2, 0);
    expect([takeProgramCalls(), table.canAdd, getUnsavedRows(table)]).toEqual([[commandText('rAiTotal')], true, [1]]);

    table.removeAction(first);
    confirmAlert();
    sendReport([[3], [1, 3, 115, 150, 20], [2, 3, 1234, 0, 12]]);
    sendReply('dAiList', 0, 2, 0);
    expect(isOverlayVisible(table)).toBe(true);
    sendReply('dAiList', 3, 1, 0);
    table.unmount();
    expect([takeProgramCalls(), getRowTexts(table)]).toEqual([
      [commandText('rAiList', [3]), commandText('dAiList', [3, 1]), commandText('rAiTotal')],
      ['12.34 0.00 12'],
    ]);
  });

  /** Opens the table of a supply that has a row for each of these voltages, in hundredths of a volt. */
  function openTableWithVolts(...volts: number[]) {
    const table = openProgramScreen(ActionTable, tables.supply);
    const reportVolts = (...values: number[]) =>
      sendReport([[3], ...values.map((value, n) => [n + 1, 3, value, 1000, 5])]);
    reportVolts(...volts);
    discardBrokerCalls();
    return {
      table,
      reportVolts,
      removeRow: (row: number) => table.removeAction(table.actions[row - 1]!),
      getVolts: () => table.actions.map(({ cells }) => Number(cells[0]!.text) * 100),
      takeSentCommands: () => takeProgramCalls().filter(step => /dAiList|wListAction/.test(step)),
    };
  }
  const deleteCommand = (position: number) => commandText('dAiList', [3, position]);

  test('commands apply to the row that the user tapped, even if its position has changed since', () => {
    const { table, reportVolts, removeRow, getVolts, takeSentCommands } = openTableWithVolts(100, 200, 300, 400);
    removeRow(1);
    confirmAlert();
    table.busy.stopWaiting();
    // The user deletes a second row before the list for the first one arrives. The second command waits for that reply.
    removeRow(2);
    confirmAlert();
    reportVolts(100, 200, 300, 400);
    reportVolts(100, 200, 300, 400);
    expect(takeSentCommands()).toEqual([deleteCommand(1)]);
    table.editing.typeText(table.actions[3]!.cells[0]!, '9');
    sendReply('dAiList', 3, 1, 0);
    reportVolts(200, 300, 400);
    expect([takeSentCommands(), getVolts()]).toEqual([[deleteCommand(1)], [200, 300, 900]]);
    // The reply is lost, and another phone deletes the next row before the user confirms its deletion.
    removeRow(2);
    table.busy.stopWaiting();
    reportVolts(400);
    confirmAlert();
    reportVolts(400);
    expect([takeSentCommands(), getVolts()]).toEqual([[], [900]]);
    table.saveAction(table.actions[0]!);
    table.unmount();
    expect(takeSentCommands()).toEqual([commandText('wListAction', [1, 3, 900, 1000, 5])]);
  });

  test('each changed row has a save button until the device has stored its latest values', () => {
    const { table, reportVolts, takeSentCommands } = openTableWithVolts(100, 200, 300);
    const typeVolts = (row: number, text: string) => table.editing.typeText(table.actions[row - 1]!.cells[0]!, text);
    for (const row of [1, 2, 3]) typeVolts(row, '9');
    typeVolts(2, '2');
    expect(getUnsavedRows(table)).toEqual([1, 3]);
    table.saveAction(table.actions[0]!);
    reportVolts(100, 200, 300);
    expect(takeSentCommands()).toEqual([commandText('wListAction', [1, 3, 900, 1000, 5])]);
    // The user closes the overlay and changes the row again before the device replies.
    table.busy.stopWaiting();
    typeVolts(1, '8');
    sendReply('wListAction', 3, 1, 0);
    expect(getUnsavedRows(table)).toEqual([1, 3]);
    typeVolts(1, '9');
    expect(getUnsavedRows(table)).toEqual([3]);
    table.addNewAction();
    expect(getUnsavedRows(table)).toEqual([3]);
  });

  test('a new row may equal an existing one, and is not saved twice if the reply is lost', () => {
    const { table, reportVolts, getVolts, takeSentCommands } = openTableWithVolts(100);
    const addRow = () => {
      table.addNewAction();
      typeIntoCells(table, table.actions.at(-1)!.cells, '1', '1', '5');
      table.saveAction(table.actions.at(-1)!);
      reportVolts(100);
    };
    addRow();
    table.busy.stopWaiting();
    reportVolts(100);
    expect([getVolts(), table.canAdd]).toEqual([[100, 100], false]);
    expect(takeSentCommands()).toEqual([commandText('wListAction', [2, 3, 100, 1000, 5])]);
    reportVolts(100, 100);
    expect([getVolts(), table.canAdd, takeProgramCalls()]).toEqual([[100, 100], true, [commandText('rAiTotal')]]);
    addRow();
    discardBrokerCalls();
    table.unmount();
    expect(takeProgramCalls()).toEqual([commandText('rAiTotal')]);
  });

  test('deleting a row that was never stored only sends queries, because another phone may have stored a row there', () => {
    const { table, reportVolts, removeRow, getVolts, takeSentCommands } = openTableWithVolts(100);
    table.addNewAction();
    removeRow(2);
    confirmAlert();
    expect([getVolts(), table.canAdd]).toEqual([[100], true]);
    reportVolts(100, 200);
    expect([getVolts(), takeProgramCalls()]).toEqual([
      [100, 200],
      [commandText('rAiList', [3]), commandText('rAiTotal')],
    ]);

    // The user deletes a new row while it is being saved, and the device stores it.
    table.addNewAction();
    typeIntoCells(table, table.actions[2]!.cells, '3', '1', '5');
    table.saveAction(table.actions[2]!);
    reportVolts(100, 200);
    table.busy.stopWaiting();
    removeRow(3);
    confirmAlert();
    expect(getVolts()).toEqual([100, 200]);
    sendReply('wListAction', 3, 3, 0);
    reportVolts(100, 200, 300);
    expect([getVolts(), takeSentCommands()]).toEqual([
      [100, 200, 300],
      [commandText('wListAction', [3, 3, 300, 1000, 5])],
    ]);
  });

  test('shows the rows that another phone has added meanwhile, and saves a new row after them', () => {
    const { table, reportVolts, getVolts, takeSentCommands } = openTableWithVolts(100);
    table.addNewAction();
    typeIntoCells(table, table.actions[1]!.cells, '3', '1', '5');
    sendReply('wListAction', 3, 2, 0);
    expect(takeProgramCalls()).toEqual([commandText('rAiList', [3])]);
    reportVolts(100, 200);
    table.saveAction(table.actions[2]!);
    reportVolts(100, 200, 250);
    expect(takeSentCommands()).toEqual([commandText('wListAction', [4, 3, 300, 1000, 5])]);
    sendReply('wListAction', 3, 1, 0);
    reportVolts(100, 200, 250, 300);
    expect(getVolts()).toEqual([100, 200, 250, 300]);
  });

  test('of a regulator uses one decimal and whole minutes, has at most twenty rows, and times out after ten seconds', () => {
    const table = openProgramScreen(ActionTable, tables.regulator, { unit: '%' });
    discardBrokerCalls();
    sendReport([[3], ...Array.from({ length: 20 }, () => [1, 3, 25.56, -3, 150])]);
    expect([table.columns[0]!.label, getRowTexts(table)[0], table.showsAddButton]).toEqual([
      'Start Hum (%)',
      '25.5 -3.0 2',
      false,
    ]);
    vi.advanceTimersByTime(9000);
    typeIntoCells(table, table.actions[1]!.cells, '-5.55');
    table.saveAction(table.actions[1]!);
    sendReport([[3], ...Array.from({ length: 20 }, () => [1, 3, 25.56, -3, 150])]);
    expect(takeProgramCalls()).toEqual([
      queryAsCommand(queryText('rAiList', [3])),
      commandText('wListAction', [2, 3, -5.5, -3, 120]),
    ]);
    vi.advanceTimersByTime(9999);
    expect(isOverlayVisible(table)).toBe(true);
    vi.advanceTimersByTime(1);
    expect([isOverlayVisible(table), takeToast()]).toEqual([false, 'Operation timeout']);
    // The command or its reply may be lost, so the screen queries the list again.
    expect(takeProgramCalls()).toEqual([queryText('rAiList', [3]), '+PROWT 0']);
    sendReport([[3], ...Array.from({ length: 20 }, () => [1, 3, 25.56, -3, 150])]);
    expect([getRowTexts(table)[1], getUnsavedRows(table)]).toEqual(['-5.5 -3.0 2', [2]]);
    table.unmount();
    expect(takeProgramCalls()).toEqual([queryText('rAiTotal')]);
  });
});
