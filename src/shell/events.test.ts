import { expect, test, vi } from 'vitest';

import { addListener, emit } from './events';

test('listeners run in their order; one that throws or leaves does not stop the next', () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const calls: string[] = [];
  const listeners = [
    addListener('findnowstatus', mac => {
      calls.push(`a ${mac}`);
      listeners[1]!.remove();
      throw new Error('bad');
    }),
    addListener('findnowstatus', () => calls.push('b')),
    addListener('findnowstatus', () => calls.push('c')),
  ];
  emit('findnowstatus', 'M');
  emit('findnowstatus', 'N');
  expect(calls).toEqual(['a M', 'b', 'c', 'a N', 'c']);
  for (const listener of listeners) listener.remove();
});
