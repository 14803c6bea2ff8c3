import { expect, test, vi } from 'vitest';

import { takeToast } from '../../testing/mocks';
import {
  cardText,
  openEditorFromList,
  openList,
  openProgramScreen,
  samples,
  save,
  takeProgramCalls,
  setUpProgramTests,
  takeWrittenRecord,
} from '../../testing/programs';
import { createStatus } from '../../testing/supply';
import { AIScreen, tiles } from './home/AIScreen';
import { power } from './deviceFamily';

setUpProgramTests();

test('above a supply that has not reported, currents are unknown and unsaved until it does', async () => {
  let report!: (status: unknown[]) => void;
  const firstStatus = new Promise(resolve => (report = resolve));
  const home = openProgramScreen(AIScreen, power, { firstStatus });
  home.openList(tiles[3]!);
  const list = openList('powerIntervals', [samples.powerIntervals.row], home.navigation.openedRoutes[0]![1]);
  list.edit(list.list[0]!);
  const editor = openEditorFromList(list);
  editor.editing.type(editor.entry('current'), '1');
  editor.save();
  expect([takeProgramCalls(), takeToast(), editor.entry('current').text]).toEqual([[], 'Operation failed', '--']);
  expect(cardText(list)).toMatch(/:--A$/);

  report(createStatus(24_577));
  await vi.advanceTimersByTimeAsync(0);
  expect(cardText(list)).toMatch(/:15A$/);
  editor.editing.type(editor.entry('current'), '1.5');
  save(editor);
  expect(takeWrittenRecord()!.at(-1)).toBe(150);
  home.openList(tiles[1]!);
  expect(home.navigation.openedRoutes[1]![1]).toMatchObject({ fixNumber: 100 });
});
