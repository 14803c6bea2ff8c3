import { expect, test, vi } from 'vitest';

import { alerts } from '../../../shell/alerts';
import {
  cardText,
  command,
  openEditorFromList,
  queryAsCommand,
  formText,
  openList,
  confirmAlert,
  query,
  sendReply,
  samples,
  save,
  sendReport,
  takeProgramCalls,
  subscribeCall,
  setUpProgramTests,
} from '../../../testing/programs';
import { type KindName, kinds } from './kinds';
import { power } from '../deviceFamily';

setUpProgramTests();

test.each(Object.keys(samples) as KindName[])('%s: record in, card and form shown, every text out', name => {
  const sample = samples[name];
  const isPower = kinds[name].family === power;
  const list = openList(name, [sample.row]);
  const program = list.list[0]!;
  expect(list.openingCalls).toEqual([
    subscribeCall,
    sample.read,
    ...(name === 'thermostatSequences' ? [query('rAiTotal')] : []),
  ]);
  expect(cardText(list)).toBe(sample.card);

  list.add();
  const adding = openEditorFromList(list);
  adding.curve?.add();
  adding.save();
  expect(takeProgramCalls()).toEqual([queryAsCommand(sample.read)]);
  sendReport([[kinds[name].type], sample.row]);
  expect(takeProgramCalls()).toEqual([command(sample.write, sample.fresh)]);
  adding.unmount();
  takeProgramCalls();

  list.toggle(program);
  expect(takeProgramCalls()).toEqual([command(sample.write, sample.switched)]);
  list.remove(program);
  confirmAlert();
  expect(takeProgramCalls()).toEqual(sample.deleted);
  list.execute(program);
  if (alerts.length) confirmAlert();
  expect(takeProgramCalls()).toEqual(sample.executed);
  expect(list.navigation.closeCount).toBe(isPower && sample.executed.length ? 1 : 0);

  list.edit(program);
  const editor = openEditorFromList(list);
  list.unmount();
  expect(takeProgramCalls()).toEqual(sample.closing);
  expect(formText(editor)).toBe(sample.form);
  save(editor);
  expect(takeProgramCalls()).toEqual([queryAsCommand(sample.read), command(sample.write, sample.saved)]);
  sendReply(sample.write, kinds[name].type, 3, 0);
  vi.advanceTimersByTime(100);
  expect(takeProgramCalls()).toEqual([sample.read, ...(isPower ? [command('rAiTotal')] : [])]);
  expect(editor.navigation.closeCount).toBe(1);
});
