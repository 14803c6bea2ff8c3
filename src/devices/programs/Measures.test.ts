import { expect, test, vi } from 'vitest';

import { toasted } from '../../testing/desk';
import { cardOf, editorAbove, listOf, open, samples, save, steps, testPrograms, written } from '../../testing/programs';
import { statusOf } from '../../testing/supply';
import { AIScreen, tiles } from './home/AIScreen';
import { power } from './sides';

testPrograms();

test('above a supply that has not reported, currents are unknown and unsaved until it does', async () => {
  let report!: (status: unknown[]) => void;
  const firstStatus = new Promise(resolve => (report = resolve));
  const home = open(AIScreen, power, { firstStatus });
  home.openList(tiles[3]!);
  const list = listOf('powerIntervals', [samples.powerIntervals.row], home.place.opened[0]![1]);
  list.edit(list.list[0]!);
  const editor = editorAbove(list);
  editor.editing.type(editor.entry('current'), '1');
  editor.save();
  expect([steps(), toasted(), editor.entry('current').text]).toEqual([[], 'Operation failed', '--']);
  expect(cardOf(list)).toMatch(/:--A$/);

  report(statusOf(24_577));
  await vi.advanceTimersByTimeAsync(0);
  expect(cardOf(list)).toMatch(/:15A$/);
  editor.editing.type(editor.entry('current'), '1.5');
  save(editor);
  expect(written()!.at(-1)).toBe(150);
  home.openList(tiles[1]!);
  expect(home.place.opened[1]![1]).toMatchObject({ fixNumber: 100 });
});
