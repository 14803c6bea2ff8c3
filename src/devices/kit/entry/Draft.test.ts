import { reaction } from 'mobx';
import { expect, test } from 'vitest';

import { currentRollback } from '../../../shell/links/optimistic';
import { Draft } from './Draft';

test('what the user has changed stands against reports until it is sent or given up, and the rest follows them', () => {
  const draft = new Draft({ isOn: undefined as boolean | undefined, seconds: '', note: '' });
  const seenValues: unknown[] = [];
  const stop = reaction(
    () => Object.values(draft.values),
    values => seenValues.push(values),
  );
  draft.applyReport({ isOn: false, seconds: '5' });
  draft.change({ isOn: true, seconds: '30' });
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

test('in a form that stays open, what was sent stands until the device speaks, and what was lost until it is saved', () => {
  const draft = new Draft({ start: '22', end: '26' });
  let loseCommand!: () => void;
  const sendCommand = () => (loseCommand = currentRollback()!);
  draft.change({ start: '20' });
  draft.send(sendCommand);
  expect(draft.values.start).toBe('20');
  loseCommand();
  draft.applyReport({ start: '22' });
  expect(draft.values.start).toBe('20');
  draft.send(sendCommand);
  draft.applyReport({ start: '21' });
  expect([draft.values, draft.changes]).toEqual([{ start: '21', end: '26' }, {}]);
});
