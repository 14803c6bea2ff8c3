import { expect, test, vi } from 'vitest';

import { alerts } from '../../../shell/alerts';
import {
  cardOf,
  command,
  editorAbove,
  asked,
  formOf,
  listOf,
  ok,
  query,
  reply,
  samples,
  save,
  say,
  steps,
  subscribed,
  testPrograms,
} from '../../../testing/programs';
import { type KindName, kinds } from './kinds';
import { power } from '../sides';

testPrograms();

test.each(Object.keys(samples) as KindName[])('%s: record in, card and form shown, every text out', name => {
  const sample = samples[name];
  const isPower = kinds[name].side === power;
  const list = listOf(name, [sample.row]);
  const program = list.list[0]!;
  expect(list.opening).toEqual([
    subscribed,
    sample.read,
    ...(name === 'thermostatSequences' ? [query('rAiTotal')] : []),
  ]);
  expect(cardOf(list)).toBe(sample.card);

  list.add();
  const adding = editorAbove(list);
  adding.curve?.add();
  adding.save();
  expect(steps()).toEqual([asked(sample.read)]);
  say([[kinds[name].type], sample.row]);
  expect(steps()).toEqual([command(sample.write, sample.fresh)]);
  adding.end();
  steps();

  list.toggle(program);
  expect(steps()).toEqual([command(sample.write, sample.switched)]);
  list.remove(program);
  ok();
  expect(steps()).toEqual(sample.deleted);
  list.execute(program);
  if (alerts.length) ok();
  expect(steps()).toEqual(sample.executed);
  expect(list.place.closed).toBe(isPower && sample.executed.length ? 1 : 0);

  list.edit(program);
  const editor = editorAbove(list);
  list.end();
  expect(steps()).toEqual(sample.closing);
  expect(formOf(editor)).toBe(sample.form);
  save(editor);
  expect(steps()).toEqual([asked(sample.read), command(sample.write, sample.saved)]);
  reply(sample.write, kinds[name].type, 3, 0);
  vi.advanceTimersByTime(100);
  expect(steps()).toEqual([sample.read, ...(isPower ? [command('rAiTotal')] : [])]);
  expect(editor.place.closed).toBe(1);
});
