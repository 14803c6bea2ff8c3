import { reaction } from 'mobx';
import { expect, test } from 'vitest';

import { ifThisIsLost } from '../../../shell/links/early';
import { Draft } from './Draft';

test('what the user has changed stands against reports until it is sent or given up, and the rest follows them', () => {
  const form = new Draft({ isOn: undefined as boolean | undefined, seconds: '', note: '' });
  const seen: unknown[] = [];
  const stop = reaction(
    () => Object.values(form.shown),
    values => seen.push(values),
  );
  form.reported({ isOn: false, seconds: '5' });
  form.change({ isOn: true, seconds: '30' });
  form.reported({ isOn: false, seconds: '7', note: 'new' });
  expect(form.told).toEqual({ isOn: false, seconds: '7', note: 'new' });
  form.drop();
  stop();
  expect(seen).toEqual([
    [false, '5', ''],
    [true, '30', ''],
    [true, '30', 'new'],
    [false, '7', 'new'],
  ]);
});

test('in a form that stays open, what was sent stands until the device speaks, and what was lost until it is saved', () => {
  const form = new Draft({ start: '22', end: '26' });
  let lose!: () => void;
  const order = () => (lose = ifThisIsLost()!);
  form.change({ start: '20' });
  form.send(order);
  expect(form.shown.start).toBe('20');
  lose();
  form.reported({ start: '22' });
  expect(form.shown.start).toBe('20');
  form.send(order);
  form.reported({ start: '21' });
  expect([form.shown, form.changes]).toEqual([{ start: '21', end: '26' }, {}]);
});
