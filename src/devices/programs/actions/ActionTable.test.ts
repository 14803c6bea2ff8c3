import { describe, expect, test, vi } from 'vitest';

import { takeToast } from '../../../testing/mocks';
import {
  command,
  queryAsCommand,
  confirmAlert,
  openProgramScreen,
  query,
  sendReply,
  samples,
  sendReport,
  takeProgramCalls,
  subscribeCall,
  setUpProgramTests,
} from '../../../testing/programs';
import { ActionTable, tables } from './ActionTable';
import type { Entry } from '../numbers/Entry';

setUpProgramTests();

describe('the action table', () => {
  const textsOf = ({ actions }: ActionTable) => actions.map(({ cells }) => cells.map(({ text }) => text).join(' '));
  const isCovered = ({ busy }: ActionTable) => busy.state.kaiGuanZheZhao;
  const fill = (table: ActionTable, cells: readonly Entry[], ...texts: string[]) =>
    texts.forEach((text, n) => table.editing.type(cells[n]!, text));

  test('of a supply stores the ticked row alone, adds one row at a time and closes up after a delete', () => {
    const table = openProgramScreen(ActionTable, tables.power, { fixNumber: 100 });
    expect(takeProgramCalls()).toEqual([subscribeCall, command('rAiList', [3])]);
    table.addNewAction();
    sendReport([[0], samples.powerSequences.row]);
    expect([table.actions, isCovered(table)]).toEqual([[], true]);
    sendReport([[3], [1, 3, 115, 150, 20], 'text', [3, 3, 1]]);
    table.addNewAction();
    table.addNewAction();
    expect(textsOf(table)).toEqual(['1.15 1.50 20', '  ']);

    const [first, added] = [table.actions[0]!, table.actions[1]!];
    fill(table, first.cells, '9');
    fill(table, added.cells, '12.345', '');
    table.store(added);
    expect([takeProgramCalls(), takeToast()]).toEqual([[], 'Cannot be empty']);
    table.editing.type(added.cells[2]!, '12.');
    const stores = () => {
      table.store(added);
      table.editing.blur(added.cells[2]!);
      sendReport([[3], [1, 3, 115, 150, 20]]);
      expect(takeProgramCalls()).toEqual([command('rAiList', [3]), command('wListAction', [2, 3, 1234, 0, 12])]);
    };
    stores();
    sendReply('wListAction', 3, 2, 7);
    const { key } = added;
    expect([takeToast(), table.canAdd, table.state.unsavedKey, isCovered(table)]).toEqual([
      'error code:7',
      false,
      key,
      false,
    ]);
    stores();
    expect(isCovered(table)).toBe(true);
    sendReply('wListAction', 3, 2, 0);
    expect([takeProgramCalls(), table.canAdd, table.state.unsavedKey]).toEqual([
      [command('rAiTotal')],
      true,
      undefined,
    ]);

    table.remove(first);
    confirmAlert();
    sendReport([[3], [1, 3, 115, 150, 20], [2, 3, 1234, 0, 12]]);
    sendReply('dAiList', 0, 2, 0);
    expect(isCovered(table)).toBe(true);
    sendReply('dAiList', 3, 1, 0);
    table.unmount();
    expect([takeProgramCalls(), textsOf(table)]).toEqual([
      [command('rAiList', [3]), command('dAiList', [3, 1]), command('rAiTotal')],
      ['12.34 0.00 12'],
    ]);
  });

  /** A supply that holds rows of so many volts, on a line that tells each thing in its own time. */
  function heldBy(...volts: number[]) {
    const table = openProgramScreen(ActionTable, tables.power);
    const lists = (...held: number[]) => sendReport([[3], ...held.map((value, n) => [n + 1, 3, value, 1000, 5])]);
    lists(...volts);
    takeProgramCalls();
    return {
      table,
      lists,
      removes: (row: number) => table.remove(table.actions[row - 1]!),
      volts: () => table.actions.map(({ cells }) => Number(cells[0]!.text) * 100),
      /** The orders alone. */
      sent: () => takeProgramCalls().filter(step => /dAiList|wListAction/.test(step)),
    };
  }
  const deletes = (position: number) => command('dAiList', [3, position]);

  test('an order hits the row that was meant, wherever it stands by then', () => {
    const { table, lists, removes, volts, sent } = heldBy(100, 200, 300, 400);
    removes(1);
    confirmAlert();
    table.busy.giveUp();
    // The second is ordered before the list for the first is there, and waits for its answer.
    removes(2);
    confirmAlert();
    lists(100, 200, 300, 400);
    lists(100, 200, 300, 400);
    expect(sent()).toEqual([deletes(1)]);
    table.editing.type(table.actions[3]!.cells[0]!, '9');
    sendReply('dAiList', 3, 1, 0);
    lists(200, 300, 400);
    expect([sent(), volts()]).toEqual([[deletes(1)], [200, 300, 900]]);
    // Its answer is lost, and another phone has been faster with the next.
    removes(2);
    table.busy.giveUp();
    lists(400);
    confirmAlert();
    lists(400);
    expect([sent(), volts()]).toEqual([[], [900]]);
    table.store(table.actions[0]!);
    table.unmount();
    expect(sent()).toEqual([command('wListAction', [1, 3, 900, 1000, 5])]);
  });

  test('a new row may read like an old one, and is not stored twice when its answer is lost', () => {
    const { table, lists, volts, sent } = heldBy(100);
    const add = () => {
      table.addNewAction();
      fill(table, table.actions.at(-1)!.cells, '1', '1', '5');
      table.store(table.actions.at(-1)!);
      lists(100);
    };
    add();
    table.busy.giveUp();
    lists(100);
    expect([volts(), table.canAdd]).toEqual([[100, 100], false]);
    lists(100, 100);
    expect([volts(), table.canAdd, sent()]).toEqual([[100, 100], true, [command('wListAction', [2, 3, 100, 1000, 5])]]);
  });

  test('puts a new row behind those that another phone has added meanwhile, and shows them', () => {
    const { table, lists, volts, sent } = heldBy(100);
    table.addNewAction();
    fill(table, table.actions[1]!.cells, '3', '1', '5');
    sendReply('wListAction', 3, 2, 0);
    expect(takeProgramCalls()).toEqual([command('rAiList', [3])]);
    lists(100, 200);
    table.store(table.actions[2]!);
    lists(100, 200, 250);
    expect(sent()).toEqual([command('wListAction', [4, 3, 300, 1000, 5])]);
    sendReply('wListAction', 3, 1, 0);
    lists(100, 200, 250, 300);
    expect(volts()).toEqual([100, 200, 250, 300]);
  });

  test('of a regulator works in tenths and whole minutes, holds twenty rows, and gives up after ten seconds', () => {
    const table = openProgramScreen(ActionTable, tables.thermostat, { unit: '%' });
    takeProgramCalls();
    sendReport([[3], ...Array.from({ length: 20 }, () => [1, 3, 25.56, -3, 150])]);
    expect([table.columns[0]!.label, textsOf(table)[0], table.showsAdd]).toEqual([
      'Start Hum (%)',
      '25.5 -3.0 2',
      false,
    ]);
    vi.advanceTimersByTime(9000);
    fill(table, table.actions[1]!.cells, '-5.55');
    table.store(table.actions[1]!);
    sendReport([[3], ...Array.from({ length: 20 }, () => [1, 3, 25.56, -3, 150])]);
    expect(takeProgramCalls()).toEqual([
      queryAsCommand(query('rAiList', [3])),
      command('wListAction', [2, 3, -5.5, -3, 120]),
    ]);
    vi.advanceTimersByTime(9999);
    expect(isCovered(table)).toBe(true);
    vi.advanceTimersByTime(1);
    expect([isCovered(table), takeToast()]).toEqual([false, 'Operation timeout']);
    // The row, or the answer, may have been lost on the way.
    expect(takeProgramCalls()).toEqual([query('rAiList', [3]), '+PROWT 0']);
    sendReport([[3], ...Array.from({ length: 20 }, () => [1, 3, 25.56, -3, 150])]);
    expect([textsOf(table)[1], table.state.unsavedKey]).toEqual(['-5.5 -3.0 2', table.actions[1]!.key]);
    table.unmount();
    expect(takeProgramCalls()).toEqual([query('rAiTotal')]);
  });
});
