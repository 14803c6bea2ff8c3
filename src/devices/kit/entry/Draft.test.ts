import { reaction } from 'mobx';
import { expect, test } from 'vitest';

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
