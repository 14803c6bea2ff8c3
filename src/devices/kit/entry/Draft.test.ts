import { reaction } from 'mobx';
import { expect, test } from 'vitest';

import { getRollbackOfCurrentCommand } from '../../../shell/links/optimisticUpdates';
import { Draft } from './Draft';

test('reports do not overwrite what the user has changed, but update everything else', () => {
  const draft = new Draft({ isOn: undefined as boolean | undefined, seconds: '', note: '' });
  const seenValues: unknown[] = [];
  const stop = reaction(
    () => Object.values(draft.values),
    values => seenValues.push(values),
  );
  draft.applyReport({ isOn: false, seconds: '5' });
  draft.changeSettings({ isOn: true, seconds: '30' });
  draft.applyReport({ isOn: false, seconds: '7', note: 'new' });
  expect(draft.reported).toEqual({ isOn: false, seconds: '7', note: 'new' });
  draft.clearChanges();
  stop();
  expect(seenValues).toEqual([
    [false, '5', ''],
    [true, '30', ''],
    [true, '30', 'new'],
    [false, '7', 'new'],
  ]);
});

test('after sending, shows the changes until the next report, or until they are sent again if the command was lost', () => {
  const draft = new Draft({ start: '22', end: '26' });
  let loseCommand!: () => void;
  const sendCommand = () => (loseCommand = getRollbackOfCurrentCommand()!);
  draft.changeSettings({ start: '20' });
  draft.sendChanges(sendCommand);
  expect(draft.values.start).toBe('20');
  loseCommand();
  draft.applyReport({ start: '22' });
  expect(draft.values.start).toBe('20');
  draft.sendChanges(sendCommand);
  draft.applyReport({ start: '21' });
  expect([draft.values, draft.changes]).toEqual([{ start: '21', end: '26' }, {}]);
});
