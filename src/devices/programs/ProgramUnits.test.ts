import { expect, test } from 'vitest';

import { takeToast } from '../../testing/mocks';
import {
  cardText,
  openEditorFromList,
  openProgramList,
  openProgramScreen,
  samples,
  saveProgram,
  takeProgramCalls,
  setUpProgramTests,
  takeWrittenRecord,
} from '../../testing/programs';
import { createSupplyStatus } from '../../testing/supply';
import { flushPromises } from '../../testing/time';
import { AIScreen, tiles } from './home/AIScreen';
import { supplyFamily } from './deviceFamily';

setUpProgramTests();

test('until the supply reports, its currents are shown as dashes and cannot be saved', async () => {
  let reportStatus!: (status: unknown[]) => void;
  const firstStatus = new Promise(resolve => (reportStatus = resolve));
  const home = openProgramScreen(AIScreen, supplyFamily, { firstStatus });
  home.openList(tiles[3]!);
  const list = openProgramList('supplyIntervals', [samples.supplyIntervals.row], home.navigation.openedRoutes[0]![1]);
  list.openEditor(list.programs[0]!);
  const editor = openEditorFromList(list);
  editor.editing.typeText(editor.getNumberDraft('current'), '1');
  editor.save();
  expect([takeProgramCalls(), takeToast(), editor.getNumberDraft('current').text]).toEqual([
    [],
    'Operation failed',
    '--',
  ]);
  expect(cardText(list)).toMatch(/:--A$/);

  reportStatus(createSupplyStatus(24_577));
  await flushPromises();
  expect(cardText(list)).toMatch(/:15A$/);
  editor.editing.typeText(editor.getNumberDraft('current'), '1.5');
  saveProgram(editor);
  expect(takeWrittenRecord()!.at(-1)).toBe(150);
  home.openList(tiles[1]!);
  expect(home.navigation.openedRoutes[1]![1]).toMatchObject({ fixNumber: 100 });
});
