import { describe, expect, test, vi } from 'vitest';

import { toasted } from '../../../testing/desk';
import {
  command,
  ok,
  open,
  query,
  reply,
  samples,
  say,
  steps,
  subscribed,
  testPrograms,
} from '../../../testing/programs';
import { ActionTable, tables } from './ActionTable';
import type { Entry } from '../numbers/Entry';

testPrograms();

describe('the action table', () => {
  const textsOf = ({ actions }: ActionTable) => actions.map(({ cells }) => cells.map(({ text }) => text).join(' '));
  const isCovered = ({ busy }: ActionTable) => busy.state.kaiGuanZheZhao;
  const fill = (table: ActionTable, cells: readonly Entry[], ...texts: string[]) =>
    texts.forEach((text, n) => table.editing.type(cells[n]!, text));

  test('of a supply stores the ticked row alone, adds one row at a time and closes up after a delete', () => {
    const table = open(ActionTable, tables.power, { fixNumber: 100 });
    expect(steps()).toEqual([subscribed, command('rAiList', [3])]);
    table.addNewAction();
    say([[0], samples.powerSequences.row]);
    expect([table.actions, isCovered(table)]).toEqual([[], true]);
    say([[3], [1, 3, 115, 150, 20], 'text', [3, 3, 1]]);
    table.addNewAction();
    table.addNewAction();
    expect(textsOf(table)).toEqual(['1.15 1.50 20', '  ']);

    const [first, added] = [table.actions[0]!, table.actions[1]!];
    fill(table, first.cells, '9');
    fill(table, added.cells, '12.345', '');
    table.store(added);
    expect([steps(), toasted(), table.state.ticked]).toEqual([[], 'Cannot be empty', added.key]);
    table.editing.type(added.cells[2]!, '12.');
    table.store(added);
    table.editing.leave(added.cells[2]!);
    say([[3], [1, 3, 115, 150, 20]]);
    expect([steps(), table.state.ticked, isCovered(table)]).toEqual([
      [command('rAiList', [3]), command('wListAction', [2, 3, 1234, 0, 12])],
      undefined,
      true,
    ]);
    reply('wListAction', 3, 2, 7);
    expect([toasted(), table.canAdd, isCovered(table)]).toEqual(['error code:7', false, false]);
    reply('wListAction', 3, 2, 0);
    expect([steps(), table.canAdd, isCovered(table)]).toEqual([[command('rAiTotal')], true, false]);

    table.remove(first);
    ok();
    reply('dAiList', 0, 2, 0);
    expect(isCovered(table)).toBe(true);
    reply('dAiList', 3, 1, 0);
    table.end();
    expect([steps(), textsOf(table)]).toEqual([[command('dAiList', [3, 1]), command('rAiTotal')], ['12.34 0.00 12']]);
  });

  test('puts a new row behind those that another phone has added meanwhile, and shows them', () => {
    const table = open(ActionTable, tables.power);
    const rows = (...volts: number[]) => say([[3], ...volts.map((value, n) => [n + 1, 3, value, 1000, 5])]);
    rows(100);
    table.addNewAction();
    const added = table.actions[1]!;
    fill(table, added.cells, '3', '1', '5');
    steps();
    reply('wListAction', 3, 2, 0);
    expect(steps()).toEqual([command('rAiList', [3])]);
    rows(100, 200);
    table.store(added);
    rows(100, 200, 250);
    expect(steps()).toEqual([command('rAiList', [3]), command('wListAction', [4, 3, 300, 1000, 5])]);
    // The other phone's next answer comes first, and the own one is lost.
    reply('wListAction', 3, 1, 0);
    rows(100, 200, 250, 300);
    expect(textsOf(table)).toEqual(['1.00 1.000 5', '2.00 1.000 5', '2.50 1.000 5', '3.00 1.000 5']);
  });

  test('of a regulator works in tenths and whole minutes, holds twenty rows, and gives up after ten seconds', () => {
    const table = open(ActionTable, tables.thermostat, { unit: '%' });
    steps();
    say([[3], ...Array.from({ length: 20 }, () => [1, 3, 25.56, -3, 150])]);
    expect([table.columns[0]!.label, textsOf(table)[0], table.showsAdd]).toEqual([
      'Start Hum (%)',
      '25.5 -3.0 2',
      false,
    ]);
    vi.advanceTimersByTime(9000);
    fill(table, table.actions[1]!.cells, '-5.55');
    table.store(table.actions[1]!);
    expect(steps()).toEqual([command('wListAction', [2, 3, -5.5, -3, 120])]);
    vi.advanceTimersByTime(9999);
    expect(isCovered(table)).toBe(true);
    vi.advanceTimersByTime(1);
    expect([isCovered(table), toasted()]).toEqual([false, 'Operation timeout']);
    // The row, or the answer, may have been lost on the way.
    expect(steps()).toEqual([query('rAiList', [3]), '+PROWT 0']);
    fill(table, table.actions[2]!.cells, '7');
    say([[3], ...Array.from({ length: 20 }, () => [1, 3, 25.56, -3, 150])]);
    expect(textsOf(table).slice(1, 3)).toEqual(['25.5 -3.0 2', '7 -3.0 2']);
    reply('wListAction', 3, 2, 0);
    table.end();
    expect(steps()).toEqual([query('rAiTotal')]);
  });
});
